// What the workday's speed rests on, counted: times would only tell how busy the machine is.
import type { Page } from "@playwright/test";
import { asNumber, asRecord, asRecords, parseJson } from "../lib/parse";
import { expect, TEST_DATE, test } from "./support/app";
import { openWorkday, storedDay, untilDayIsSaved } from "./support/business-day";

// Holds for each test of this file. The limits below are reckoned for this size, and would prove
// little on a small day.
test.use({ serverOptions: { size: "large" } });

const CHECKS = `/api/checks?city=severogorsk&date=${TEST_DATE}`;

/**
 * Nothing left over from the opening may be counted as the cost of what is measured next, so late
 * cards, the first line of the feed and the saving of the day are all waited for.
 */
async function untilAtRest(page: Page): Promise<void> {
  await expect(page.locator(".workday-row-place")).toHaveCount(0);
  await expect(page.locator("#betaChecks .workday-check-row").first()).toBeVisible();
  await untilDayIsSaved(page);
}

/** Reads the checks and the day as a tick does, and counts what was done with texts and records of that size. */
function countTick(page: Page) {
  // Everything here runs in the page: three built-in methods are wrapped, the two reads are made,
  // and the originals are put back before the counts return, so that runs can follow one another
  // without wrapping a wrapper.
  return page.evaluate(async () => {
    const counts = { parsed: 0, encoded: 0, savedReads: 0 };
    const [{ parse }, { encode }, { put }] = [JSON, TextEncoder.prototype, IDBObjectStore.prototype];
    JSON.parse = (text, reviver) => {
      // Shorter texts are passed on uncounted, so small answers don't disturb a result of zero.
      if (text?.length > 20_000) counts.parsed++;
      return parse(text, reviver);
    };
    TextEncoder.prototype.encode = function (text = "") {
      if (text.length > 20_000) counts.encoded++;
      return encode.call(this, text);
    };
    IDBObjectStore.prototype.put = function (value, key) {
      // A record counts by its ledger together with one of the two paths, or by its type alone.
      // Other records are stored without being counted.
      const isSavedRead = value.ledger && ["/api/checks", "/api/work-day"].includes(value.path);
      if (isSavedRead || value.type === "operation-read") counts.savedReads++;
      return put.call(this, value, key);
    };
    const { loadCityChecks, mergeServerShifts } = Reflect.get(window, "TarkelWorkdayScreen");
    await loadCityChecks({ live: true });
    await mergeServerShifts(true);
    // Work that the two calls leave behind without waiting for it must still meet the wrappers, or
    // it would go uncounted.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    JSON.parse = parse;
    TextEncoder.prototype.encode = encode;
    IDBObjectStore.prototype.put = put;
    return counts;
  });
}

test("a tick that finds nothing new parses nothing and rewrites no saved read; a new check reaches the copy", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  await untilAtRest(page);
  // The page's own tick is emptied, so that it can't slip reads of its own in between those of
  // countTick.
  await page.evaluate("liveRefresh.tick = async () => {}");
  // Once in a while a copy's time is renewed.
  await expect.poll(() => countTick(page)).toEqual({ parsed: 0, encoded: 0, savedReads: 0 });

  app.switches.deliverCheck({ employee: storedDay(app).shifts[0]?.fields.employee_name ?? "", amount: 500 });
  const news = await countTick(page);
  expect(news.parsed).toBeGreaterThan(0);
  // News has to be parsed once it comes, but no text of that length may be encoded, not even then.
  expect(news.encoded).toBe(0);
  // Without a network the fetch below can be answered only from a saved copy, so its number of
  // items tells whether the new check got there.
  await page.context().setOffline(true);
  const savedCount = () => page.evaluate(async (path) => (await (await fetch(path)).json()).items.length, CHECKS);
  await expect.poll(savedCount).toBe(storedDay(app).checks.length);
});

test("who comes back to the day reads it and its checks once, and again when the cursor moves", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await untilAtRest(page);
  // The real tick is kept under another name, and ticks now run when the test calls for one.
  // Resetting restsUntil each time makes a call independent of what the one before has left there.
  await page.evaluate("globalThis.liveTick = liveRefresh.tick; liveRefresh.tick = async () => {}");
  const tick = () => page.evaluate("liveRefresh.restsUntil = 0; liveTick()");
  const reads = () => ["/api/work-day", "/api/checks"].map((path) => app.switches.requests({ path }).length);

  await page.evaluate("location.hash = 'tasks'");
  await expect(page.locator("body")).toHaveAttribute("data-mono-route", "tasks");
  await tick();
  // The baseline, taken while another screen is open. Coming back adds one read of each, the tick
  // after that adds none, and the tick after a new check adds one more.
  const [days = 0, checks = 0] = reads();
  await page.evaluate("location.hash = 'today'");
  await expect.poll(reads).toEqual([days + 1, checks + 1]);
  // The change of screen has to be over first, or a read could belong to it or to the tick.
  await page.evaluate("waitForLatestRoute()");
  await tick();
  // Compared once and not polled, as the tick has been awaited and a surplus read would already be
  // counted.
  expect(reads()).toEqual([days + 1, checks + 1]);

  app.switches.deliverCheck({ employee: storedDay(app).shifts[0]?.fields.employee_name ?? "", amount: 500 });
  await tick();
  expect(reads()).toEqual([days + 2, checks + 2]);
});

test("a new check changes its own card, its lines and the sums", async ({ app }) => {
  const page = await openWorkday(app, "manager");
  await untilAtRest(page);
  await page.evaluate("liveRefresh.tick = async () => {}");
  // A run whose counts are thrown away. It takes in what was still outstanding, so that the
  // observer sees the work of the new check.
  await countTick(page);

  app.switches.deliverCheck({ employee: storedDay(app).shifts.at(-1)?.fields.employee_name ?? "", amount: 500 });
  const changed = await page.evaluate(async () => {
    // As a set, it holds a node once however often that node changes.
    const touched = new Set<Node>();
    const observer = new MutationObserver((changes) => {
      // Somebody's face may come late.
      for (const { target } of changes) if (!(target instanceof HTMLImageElement)) touched.add(target);
    });
    observer.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
    const { loadCityChecks, mergeServerShifts } = Reflect.get(window, "TarkelWorkdayScreen");
    await loadCityChecks({ live: true });
    await mergeServerShifts(true);
    await new Promise((resolve) => setTimeout(resolve, 1000));
    observer.disconnect();
    // The search begins at the parent, so a change of the card or of the list element itself
    // doesn't count as one inside it.
    const within = (selector: string) =>
      [...touched].map((node) => node.parentElement?.closest(selector)).filter((found) => found);
    // Cards are counted as elements and checks as touched nodes: five changed nodes in one card
    // make 1, five in the feed make 5.
    return { cards: new Set(within(".beta-row")).size, checks: within("#betaChecks").length };
  });
  expect(changed).toEqual({ cards: 1, checks: expect.any(Number) });
  expect(changed.checks).toBeGreaterThan(0);
  // The sixty photographers and the newest forty checks stand there.
  expect(changed.checks).toBeLessThan(15);
});

test("a key restyles its card and the totals, a new line of the feed the lines, and a toast lays out no far card", async ({
  app,
  browser,
}) => {
  const page = await openWorkday(app, "manager");
  await untilAtRest(page);
  await page.evaluate("liveRefresh.tick = async () => {}");

  // Records the browser's timeline around one action. The pause and the frame after it let the
  // browser do the styling and layout that the action caused before the trace ends. Restyled
  // elements are summed over the updates, so one of 20 and one of 15 give 35. Such tracing exists
  // in Chromium only.
  async function traced(work: () => Promise<unknown>) {
    await browser.startTracing(page, { categories: ["devtools.timeline"] });
    await work();
    await page.evaluate(() => new Promise((resolve) => setTimeout(() => requestAnimationFrame(resolve), 100)));
    const events = asRecords(asRecord(parseJson(String(await browser.stopTracing()))).traceEvents);
    const restyles = events.filter(({ name }) => name === "UpdateLayoutTree");
    return {
      restyled: restyles.reduce((sum, { args }) => sum + asNumber(asRecord(args).elementCount), 0),
      layouts: events.filter(({ name }) => name === "Layout").length,
    };
  }

  const toast = await traced(() => page.evaluate('showToast("Сбор выровнен по чекам")'));
  expect(toast.layouts).toBeGreaterThan(0);
  // One for each card would be sixty. A busy machine lets other layouts into the same moment.
  expect(toast.layouts).toBeLessThan(30);

  // A bare paragraph is put in without the page's scripts, so the count shows what the stylesheet
  // alone makes the browser do again.
  const newLine = await traced(() =>
    page.evaluate(() => document.querySelector("#betaChecks .workday-check-row")?.before(document.createElement("p"))),
  );
  expect(newLine.restyled).toBeGreaterThan(0);
  // The lines themselves, whose first one has no border. What they hold would be eight hundred.
  expect(newLine.restyled).toBeLessThan(150);

  await page.locator('[data-field="revenue"]').first().click();
  // The first digit and the work that the click sets off stay outside the trace; the second digit
  // is measured as an ordinary keystroke.
  await page.keyboard.type("9");
  const { restyled } = await traced(() => page.keyboard.type("9"));
  expect(restyled).toBeGreaterThan(0);
  expect(restyled).toBeLessThan(60);
});

test("under the caret only the cards near the window are painted, and Enter and a scroll reach the others", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  await untilAtRest(page);
  const takings = page.locator('[data-field="revenue"]');
  const list = page.locator("#betaList");
  // A clipped field cannot be hit either.
  const isShown = (field: Element) => {
    // The topmost element at the field's centre is the field itself only if that point is in the
    // window, unclipped and uncovered.
    const { x, y, width, height } = field.getBoundingClientRect();
    return document.elementFromPoint(x + width / 2, y + height / 2) === field;
  };
  const untilClipped = () =>
    expect(async () => {
      // The focus is announced again on each attempt, so the clipping doesn't depend on the page
      // having heard the first one.
      await page.locator(":focus").dispatchEvent("focusin");
      await expect(list).toHaveCSS("clip-path", /inset/, { timeout: 1000 });
    }).toPass();

  await takings.first().click();
  await untilClipped();
  // From the card at index 0, twenty-five presses lead to index 25.
  for (let card = 1; card <= 25; card++) await page.keyboard.press("Enter");
  await expect(takings.nth(25)).toBeFocused();
  await untilClipped();
  await expect.poll(() => takings.nth(25).evaluate(isShown)).toBe(true);

  await takings.last().scrollIntoViewIfNeeded();
  await expect.poll(() => takings.last().evaluate(isShown)).toBe(true);
  // Scrolling paints the last card but leaves the caret where it was.
  await expect(takings.nth(25)).toBeFocused();
});

test("a first visit can edit the day on four reads and the workday's own few files", async ({ app }) => {
  const page = await app.device("manager");
  // The list of files comes from the server, so a file added to the workday is let through here
  // and then counted against the limits of five files and 300 000 bytes.
  const { entries } = asRecord(await (await page.request.get("/areas.json")).json());
  const { files } = asRecords(entries).find(({ id }) => id === "workday") ?? {};
  const own = Array.isArray(files) ? files.map(String) : [];
  // An API or asset request outside this list is neither answered nor failed. A page that waited
  // for one would hang, and the takings would not become editable.
  const needed = [...own, "/assets/js/page.js", "/api/me", "/api/user-prefs", "/api/cities", "/api/work-day"];
  // Anything else never comes.
  await page.route(
    ({ pathname }) => /^\/(api|assets)\//.test(pathname) && !needed.includes(pathname),
    () => undefined,
  );
  // With requests left hanging the load event may not come, so the navigation waits for no more
  // than the document's first answer.
  await page.goto("/#today", { waitUntil: "commit" });
  await expect(page.locator('[data-field="revenue"]').first()).toBeEditable();

  // Uncompressed, which is the same in a draft build. The build itself guards the page's own files.
  const bodies = await Promise.all(own.map(async (path) => (await page.request.get(path)).body()));
  expect(own.length).toBeLessThanOrEqual(5);
  expect(bodies.reduce((sum, { length }) => sum + length, 0)).toBeLessThan(300_000);
});

test("a repeat visit draws its first frame without a formatter, whose tables the browser would read first", async ({
  app,
}) => {
  const page = await openWorkday(app, "manager");
  await untilAtRest(page);
  // Added after the first visit, so it takes effect at the reload, ahead of the page's own
  // scripts.
  await page.addInitScript(() => {
    // As under a service worker: on a first visit the tables are read while the scripts travel.
    const workers = { controller: {}, ready: new Promise(() => {}), register: () => workers.ready };
    Object.defineProperty(navigator, "serviceWorker", { value: Object.assign(new EventTarget(), workers) });
    const made: string[] = [];
    Reflect.set(window, "formattersMade", made);
    for (const name of ["DateTimeFormat", "NumberFormat", "Collator"]) {
      const construct: ProxyHandler<new () => object>["construct"] = (target, args, newTarget) => {
        // What is made after booting doesn't matter here. The stack is kept so that a failure
        // tells where the formatter was made.
        if (document.body?.matches(".booting")) made.push(`${name} ${new Error().stack}`);
        return Reflect.construct(target, args, newTarget);
      };
      Reflect.set(Intl, name, new Proxy(Reflect.get(Intl, name), { construct }));
    }
  });
  await page.reload();
  await app.booted(page);
  await expect(page.locator('[data-field="revenue"]').first()).toBeEditable();
  expect(await page.evaluate("formattersMade")).toEqual([]);
});
