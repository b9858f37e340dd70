/*
 * Starts the app with the server cut off, silent or refusing, and checks what opens from data
 * saved on the device. The usual order is to open with the server, wait until the needed reads are
 * saved, then disturb the line and load again. A reload serves where only the page has to start
 * anew, and the profile on disk serves where the browser itself must. After signing out, the same
 * steps must end at the message that there is no saved access.
 */
import type { BrowserContext, BrowserType, Page } from "@playwright/test";
import { launchOptions } from "../scripts/chromium.mjs";
import { type App, test as base, expect, TEST_DATE } from "./support/app";
import { button, openWorkday, storedDay, takingsOf, untilDayIsSaved } from "./support/business-day";
import { untilLatePage } from "./support/late-parts";

const NO_SAVED_ACCESS = "Нет действующего сохранённого доступа. Подключись к интернету и повтори.";
const CHECKS = `/api/checks?city=severogorsk&date=${TEST_DATE}`;

/** A browser that keeps its profile on disk, so that it can really be closed and started again. */
function laptop(app: App, chromium: BrowserType, profile: string) {
  let context: BrowserContext | undefined;
  return {
    close: () => context?.close(),
    async start(): Promise<Page> {
      // Two browsers cannot share one profile directory, so the earlier one must be closed before
      // the next is launched.
      await context?.close();
      context = await chromium.launchPersistentContext(profile, { ...launchOptions(), baseURL: app.url });
      // A new context begins on real time, so the fake clock is installed again at the world's
      // time before a page opens.
      await context.clock.install({ time: app.world.now() });
      return context.newPage();
    },
  };
}

const test = base.extend<{ device: ReturnType<typeof laptop> }>({
  async device({ app, playwright }, use, info) {
    const device = laptop(app, playwright.chromium, info.outputPath("profile"));
    await use(device);
    await device.close();
  },
});

function untilKept(page: Page, address: string) {
  // Polling is needed because a read may be saved after the screen has shown it; cutting the line
  // sooner could leave nothing to open.
  return expect.poll(() => page.evaluate((url) => TarkelOfflineReads?.getSaved(url), address)).toBeTruthy();
}

test("a restarted browser opens the saved day without a server, resumes work, and after signing out opens nothing", async ({
  app,
  device,
}) => {
  const [shift] = storedDay(app).shifts;
  const name = String(shift?.fields.employee_name);
  let page = await device.start();
  await page.goto("/login");
  await page.locator("[name=login]").fill("manager");
  await page.locator("[name=password]").fill("demo");
  await button(page, "Войти").click();
  await page.waitForURL(`${app.url}/`);
  await app.booted(page);
  await page.goto("/#today");
  await untilKept(page, CHECKS);
  await untilDayIsSaved(page);
  const takings = await takingsOf(page, name).inputValue();
  await expect
    .poll(() => page.evaluate(() => Boolean(navigator.serviceWorker.controller)), { timeout: 40_000 })
    .toBe(true);
  // Without its draft, the day can only come from the saved read.
  await page.goto("/manifest.webmanifest");
  // The manifest shares the origin and so the storage, but runs no page script that could hold the
  // database open or write the draft back. The promise settles only when the deletion has
  // succeeded.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.includes("tarkel-operations")) localStorage.removeItem(key);
    return new Promise((resolve) =>
      indexedDB.deleteDatabase("tarkel-durable-records-v1").addEventListener("success", resolve),
    );
  });

  app.switches.cut({});
  app.switches.setClock(app.world.now() + 600_000);
  page = await device.start();
  await page.goto("/#today");
  await app.booted(page);
  await expect(takingsOf(page, name)).toHaveValue(takings);
  await expect(page.locator("#saveState")).toHaveText("Нет связи — сохранённая копия дня");

  app.switches.heal();
  // The edit must wait until the app has left its offline start, which a null here shows.
  await expect.poll(() => page.evaluate("state.offlineStartup"), { timeout: 40_000 }).toBeNull();
  await takingsOf(page, name).fill("99000");
  await takingsOf(page, name).blur();
  await expect.poll(() => JSON.stringify(storedDay(app).shifts[0]?.fields)).toContain("99000");

  await page.locator("#profileButton").click();
  await page.getByRole("menuitem", { name: "Выйти" }).click();
  await page.waitForURL("/login");
  app.switches.cut({});
  app.switches.setClock(app.world.now() + 600_000);
  page = await device.start();
  await page.goto("/#today");
  await button(page, "Офлайн-режим").click();
  await expect(page.getByText(NO_SAVED_ACCESS)).toBeVisible();
  expect(await page.evaluate(() => TarkelOfflineReads?.coldOpen())).toBe(false);
});

for (const login of ["observer", "recruiter", "photographer"]) {
  test(`${login} can start from the device, and an ordinary start erases nothing`, async ({ app }) => {
    const page = await app.open(login);
    await page.reload();
    await app.booted(page);
    await page.evaluate(() => TarkelOfflineReads?.savedEntries());
    expect(await page.evaluate(() => TarkelOfflineReads?.accessGeneration())).toBe(0);
    // Page files still load; only the data has to come from the device.
    app.switches.cut({ path: /^\/api\// });
    await page.reload();
    await app.booted(page);
    // Boolean runs in the page, so a plain flag comes back rather than the state object.
    expect(await page.evaluate("Boolean(state.offlineStartup)")).toBe(true);
  });
}

for (const login of ["manager", "photographer"]) {
  test(`${login} can still start from the device after refused requests, one of them on a slow line`, async ({
    app,
  }) => {
    const page = await app.open(login);
    await untilLatePage(page);
    const confirmedAt = () => page.evaluate("state.authenticatedProfileAt");
    const before = await confirmedAt();
    const refusal = app.switches.refuse({ path: "/api/team-chat/rooms" }, 403);
    // The refused request makes the app check its own profile. That check is held, a second
    // refusal arrives while it is pending, and only then is it released, so the two overlap. Its
    // late success must move authenticatedProfileAt and leave the device able to open cold.
    const slowCheck = app.switches.hold({ path: "/api/me" });
    await page.evaluate(() => fetch("/api/team-chat/rooms"));
    await slowCheck.hit;
    await page.evaluate(() => fetch("/api/team-chat/rooms"));
    refusal.off();
    await page.waitForTimeout(1500);
    slowCheck.off();
    await expect.poll(confirmedAt).not.toBe(before);
    await expect.poll(() => page.evaluate(() => TarkelOfflineReads?.coldOpen())).toBe(true);
    app.switches.cut({ path: /^\/api\// });
    await page.reload();
    await app.booted(page);
    expect(await page.evaluate("Boolean(state.offlineStartup)")).toBe(true);
  });
}

test("a note that is made after a start from the device is still there after the next start with the server", async ({
  app,
}) => {
  const note = "tq:shiftnote:severogorsk";
  const page = await app.open("manager");
  await page.evaluate(() => TarkelOfflineReads?.savedEntries());
  app.switches.cut({ path: /^\/api\// });
  await page.reload();
  await app.booted(page);
  // Written during the start without a server, so the note would be missing below if the following
  // online start cleared local storage.
  await page.evaluate((key) => localStorage.setItem(key, "Ключи у Анны"), note);
  app.switches.heal();
  await page.reload();
  await app.booted(page);
  expect(await page.evaluate((key) => localStorage.getItem(key), note)).toBe("Ключи у Анны");
});

test("a start from the device shows money in the coins that were chosen", async ({ app }) => {
  const page = await app.open("manager", { route: "summary" });
  await untilKept(page, "/api/summary?city=severogorsk&month=2026-07");
  await page.evaluate(() => localStorage.setItem("tk:currency-display", "pix"));
  app.switches.cut({ path: /^\/api\// });
  await page.reload();
  await app.booted(page);
  await expect(page.locator(".tarkel-currency-unit").first()).toBeVisible();
});

test("a region's day, team and plans that were opened before open again without a server", async ({ app }) => {
  const page = await app.open("regional", { route: "regional" });
  // Each key selects both the tab and its panel; the value is text that the panel must show, first
  // online and later from the device.
  const views = { workday: "Полный день", team: "Ольга Громова", operations: "План городов" };
  async function readThrough() {
    for (const [view, words] of Object.entries(views)) {
      await page.locator(`[data-reg-view=${view}]`).click();
      await expect(page.locator(`[data-region-view=${view}]`)).toContainText(words);
    }
  }
  await readThrough();
  const kept = () => page.evaluate(async () => (await TarkelOfflineReads?.savedEntries())?.map(({ path }) => path));
  await expect.poll(kept).toContainEqual(expect.stringContaining("/api/regional/network/today"));
  app.switches.cut({ path: /^\/api\// });
  await page.reload();
  await app.booted(page);
  await readThrough();
});

test("signing out on the password page leaves nothing to open either", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await untilKept(page, CHECKS);
  await page.goto("/account/password");
  await page.getByRole("link", { name: "Выйти" }).click();
  await page.waitForURL("/login");
  app.switches.cut({ path: /^\/api\// });
  // The page is handed out from the build on disk, so the session plays no part in whether it
  // loads, and the saved access alone decides what opens.
  await page.route("/", (route) => route.fulfill({ path: `${process.env.DIST_DIR ?? "dist"}/index.html` }));
  await page.goto("/");
  await button(page, "Офлайн-режим").click();
  await expect(page.getByText(NO_SAVED_ACCESS)).toBeVisible();
});

test("on a line that never answers the cabinet opens from the device, and the server's late word holds", async ({
  app,
}) => {
  const SLOW = { timeout: 30_000 };
  const page = await app.open("photographer", { phone: true });
  const board = page.locator(".home");
  await expect(board).toContainText("11 400 ₽");
  await untilKept(page, "/api/my/home?mode=full");

  async function startInSilence() {
    // A held request neither fails nor answers, unlike a cut one, so the page has to give up
    // waiting by itself. The hold goes back to the caller, who decides when the server speaks.
    const silence = app.switches.hold({ path: /^\/api\// });
    await page.reload();
    await expect(board).toContainText("Последние данные", SLOW);
    return silence;
  }

  const silence = await startInSilence();
  await expect(board).toContainText("11 400 ₽");
  // The check arrives while the answers are held, so the saved copy cannot contain it: 11 400 and
  // 700 make the 12 100 that appears after the release.
  app.switches.deliverCheck({ employee: "Анна Ветрова", amount: 700 });
  silence.off();
  await expect(board).toContainText("12 100 ₽", SLOW);

  const secondSilence = await startInSilence();
  app.expectError(/401/);
  app.switches.revokeSessions("photographer");
  secondSilence.off();
  // The late 401 outranks the saved copy that is already on the screen.
  await expect(page).toHaveURL("/login", SLOW);
});
