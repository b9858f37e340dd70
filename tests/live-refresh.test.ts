/*
 * Follows open pages as they learn of changes made elsewhere. The tests alter the server's world
 * or send a colleague's request, move the page's time or call its global liveRefresh, and then
 * look at the screen or count the requests that the server got. Requests finish in real time even
 * while the page's clock stands, so tests that stop the clock wait for a running tick to end
 * before they go on. A long absence is played by hiding the page, moving time on and showing it
 * again.
 */
import type { Page } from "@playwright/test";
import { raiseCursor } from "../server/ground/live-cursor";
import { TEST_DATE } from "../server/in-process";
import { type App, expect, test } from "./support/app";
import { saw } from "./support/messages";

/** A headless browser never hides a page, so the page is told. */
function setHidden(page: Page, hidden: boolean): Promise<void> {
  // The property on the document itself covers the inherited getter, and must be configurable to
  // be set a second time. Setting it fires nothing, so the event is sent by hand.
  return page.evaluate((value) => {
    Object.defineProperty(document, "hidden", { configurable: true, value });
    document.dispatchEvent(new Event("visibilitychange"));
  }, hidden);
}

async function stayAway(app: App, page: Page, meanwhile: () => unknown): Promise<void> {
  await setHidden(page, true);
  // The change happens while the page is hidden, so it is already there when the page returns, 121
  // s later by its clock.
  await meanwhile();
  await app.fastForward(121_000);
  await setHidden(page, false);
}

/**
 * The count only grows, so the tests compare it with an earlier reading.
 */
const cursorReads = (app: App) => app.switches.requests({ path: "/api/live-cursor" }).length;

const tickEnded = (page: Page) => expect.poll(() => page.evaluate("liveRefresh.controller")).toBeNull();

/** From here on the page's timers run only when the test says so, however slow the machine is. */
async function stopClock(page: Page): Promise<void> {
  await expect.poll(() => page.evaluate("liveRefresh.restsUntil")).toBe(0);
  // The pause lies 5 s ahead, since a clock cannot be paused in its past. Timers due on the way
  // still fire and may begin a tick, hence the wait that follows.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 5000);
  await tickEnded(page);
}

test("a colleague's change of the city's settings reaches the open day within 5 s, and no card is drawn anew", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "today" });
  const adminShare = page.locator("#metricAdminPct");
  await expect(adminShare).toContainText("%");
  // A handle stays with this one node, where a locator would also find its replacement. Had the
  // list been redrawn, isConnected would be false at the end.
  const card = await page.locator("#betaList .beta-row").first().elementHandle();

  const city = app.world.cities.find(({ code }) => code === "severogorsk");
  const colleague = await app.open("owner");
  await stopClock(page);
  await colleague.request.patch(`/api/cities/${city?.id}`, { data: { admin_pct: 0.41 }, failOnStatusCode: true });
  // Five steps instead of one leap of 5 s: each request gets its real answer before the page's
  // time goes on.
  for (let second = 0; second < 5; second++) {
    await page.clock.runFor(1000);
    await tickEnded(page);
  }
  await expect(adminShare).toContainText("41");
  expect(await card?.evaluate((element) => element.isConnected)).toBe(true);
});

for (const event of ["focus", "pageshow", "online", "pointerdown"]) {
  test(`«${event}» wakes a page whose timer has gone silent`, async ({ app }) => {
    const page = await app.open("manager", { route: "today" });
    await page.locator("#betaList .beta-row").first().waitFor();
    await stopClock(page);
    // As on a phone that froze the page: its own ticks do nothing while the time goes by.
    await page.evaluate("liveRefresh.tick = () => {}");
    await page.clock.runFor(16_000);

    // Delivered only after the silent stretch, so nothing that was read before can contain it.
    app.switches.deliverCheck({ employee: "Анна Ветрова", amount: 7654 });
    // The event reaches the window while the clock still stands; any timer it sets runs once the
    // clock resumes.
    await page.evaluate((type) => dispatchEvent(new Event(type)), event);
    await page.clock.resume();
    await expect(page.locator("#betaChecks")).toContainText(/7\s654/);
  });
}

test("rights that changed during a long absence reload the page, unchanged ones do not", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  // The first screen stands before its last picture has come.
  await page.waitForLoadState();
  // Counted from after the first load, so one more means a reload.
  let loads = 0;
  page.on("load", () => loads++);
  const profileReads = () => app.switches.requests({ path: "/api/me" }).length;
  const profileReadsBefore = profileReads();
  await stayAway(app, page, () => {});
  const readsBefore = cursorReads(app);
  // Two more cursor reads show that the refresh has gone on past the return. By then the profile
  // must have been read exactly once, and no reload have followed.
  await expect.poll(() => cursorReads(app)).toBeGreaterThan(readsBefore + 1);
  expect(profileReads()).toBe(profileReadsBefore + 1);
  expect(loads).toBe(0);

  await stayAway(app, page, () => app.switches.setRights("manager", { can_approve: true }));
  await expect(page.locator('.nav-item[data-route="dir"]')).toBeVisible();
});

test("with the server down the return says so, and work goes on by itself once it is back", async ({ app }) => {
  const page = await app.open("manager", { route: "today" });
  await page.locator("#betaList .beta-row").first().waitFor();
  // Cut while the page is hidden, so the check of access on its return is what fails.
  await stayAway(app, page, () => app.switches.cut({ path: /^\/api\// }));
  await saw(page, "Не удалось проверить доступ. Проверь подключение и повтори");

  app.switches.heal();
  app.switches.deliverCheck({ employee: "Анна Ветрова", amount: 7654 });
  // Nobody touches the page during this minute: the new check has to come through the page's own
  // timers.
  await app.fastForward(60_000);
  await expect(page.locator("#betaChecks")).toContainText(/7\s654/);
  await expect(page.locator("#leadsNavBadge")).toBeVisible();
});

/**
 * For each route, the read whose requests show that its screen was refreshed.
 */
const READS = {
  summary: "/api/summary",
  analysis: "/api/analysis",
  points: "/api/points-analysis",
  shifts: "/api/shift-slots",
  finance: "/api/expenses",
  interviews: "/api/interviews",
};

test("a live refresh that finds nothing new touches no element of the open screen", async ({ app }) => {
  const page = await app.open("owner", { route: "summary" });
  const city = app.world.cities.find(({ code }) => code === "severogorsk");

  const readsOf = (path: string) => app.switches.requests({ path }).length;
  // The count at the last look, shared by watch and tick. If it was 3 and is now 4, tick answers
  // that the screen was read.
  let readsSeen = 0;

  /** From now on every write to the open screen counts, whoever asked for the refresh: the page ticks by itself, too. */
  async function watch(path: string): Promise<void> {
    readsSeen = readsOf(path);
    await page.evaluate(() => {
      const observer = new MutationObserver((changes) => {
        // The tally sits on the body, outside the observed screen, so that writing it does not
        // count as a change itself.
        const { written = "0" } = document.body.dataset;
        document.body.dataset.written = String(Number(written) + changes.length);
      });
      const screen = document.querySelector("[data-route-page]:not([hidden])");
      if (screen) observer.observe(screen, { subtree: true, childList: true, attributes: true, characterData: true });
    });
  }

  /** Answers whether the screen was read since the last time, and how often something in it was written. */
  async function tick(path: string) {
    // Moves the cursor though no data differ, so that the tick has a reason to read the screen
    // again.
    raiseCursor(app.world, city ?? null);
    const written = await page.evaluate(async () => {
      await Reflect.get(window, "liveRefresh").tick();
      // Waits for a frame and then a task, so that drawing put off to the next frame is counted
      // too.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const { written = "0" } = document.body.dataset;
      delete document.body.dataset.written;
      return Number(written);
    });
    const before = readsSeen;
    readsSeen = readsOf(path);
    return { isRead: readsSeen > before, written };
  }

  for (const [route, path] of Object.entries(READS)) {
    // Without void the evaluation would answer with the location object.
    await page.evaluate((name) => void Object.assign(location, { hash: name }), route);
    await expect(page.locator("body")).toHaveAttribute("data-mono-route", route);
    await watch(path);
    // The first one may still bring what has come since the opening.
    await expect.poll(() => tick(path), { message: route, timeout: 20_000 }).toEqual({ isRead: true, written: 0 });
  }
});

test("a device's clock that is set back after a key does not hold up the refresh", async ({ app }) => {
  const page = await app.open("owner", { route: "finance" });
  const reads = () => app.switches.requests({ path: READS.finance }).length;
  const opened = reads();
  // A read beyond those of the opening shows that the refresh is running before the clock is
  // touched.
  await expect.poll(reads).toBeGreaterThan(opened);
  await page.evaluate("liveRefresh.editedAt = Date.now()");
  // One hour back, so editedAt now lies an hour ahead. The time since the edit comes out at
  // −3,600,000 ms, which a plain "long enough ago" test would refuse for the whole hour.
  await page.clock.setSystemTime((await page.evaluate(() => Date.now())) - 3_600_000);
  const before = reads();
  // Two reads are asked for, since one may have been under way when the clock moved.
  await expect.poll(reads, { timeout: 20_000 }).toBeGreaterThan(before + 1);
});

test("a day of the region that is opened again shows what a colleague has changed there, though its sums say the same", async ({
  app,
}) => {
  const page = await app.open("regional", { route: "regional", serviceWorker: true });
  // Only a page that the worker controls sends its requests through it.
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 40_000 });
  // Replies are put together within one minute.
  await app.setClock(`${TEST_DATE}T18:43:00+03:00`);
  await page.locator("[data-reg-view=summary]").click();
  const day = page.locator(`[data-reg-toggle-day="${TEST_DATE}"]`).first();
  await day.click();
  const shift = page.locator("[data-reg-summary-shift]").first();
  // Read while the day is open; the next click closes it, so the ticks below run with the day
  // shut.
  const id = await shift.getAttribute("data-reg-summary-shift");
  await day.click();
  const tick = () => page.evaluate("liveRefresh.tick()");
  for (let reads = 0; reads < 4; reads++) {
    // Four steps of 3.6 s make 14.4 s, well within the minute that began at 18:43:00.
    await app.fastForward(3600);
    await tick();
    // From the second read on a worker takes them in, and keeps what says nothing new.
    if (reads) await expect.poll(() => page.workers().length).toBe(1);
  }

  // The day's id is the shift's without its last hyphen and digits: an ending such as "-12" is cut
  // off.
  const change = { id, business_day_id: id?.replace(/-\d+$/, ""), location_name: "У фонтана" };
  await app.api("owner").post("/api/work-day/shift", change);
  await tick();
  // With further ticks silenced, only the one just made and the opening itself can bring the new
  // name.
  await page.evaluate("liveRefresh.tick = () => {}");
  await day.click();
  await expect(shift).toContainText("У фонтана");
});
