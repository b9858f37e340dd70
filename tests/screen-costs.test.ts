// What the speed of all other screens rests on, counted: times would only tell how busy the machine is.
import type { Page } from "@playwright/test";
import { raiseCursor } from "../server/ground/live-cursor";
import { TEST_DATE } from "../server/in-process";
import { type App, expect, test } from "./support/app";

/**
 * Changes the hash and resolves once the screen has opened and its first loads are done. The hash
 * must really change: for the screen already shown no hashchange would fire, and the promise would
 * never resolve.
 */
function goTo(page: Page, route: string): Promise<void> {
  return page.evaluate(async (name) => {
    const changed = new Promise((resolve) => addEventListener("hashchange", resolve, { once: true }));
    location.hash = name;
    await changed;
    // One task later the app's own hashchange listeners have run as well, so the wait below
    // concerns the new route.
    await new Promise((resolve) => setTimeout(resolve));
    await Reflect.get(window, "waitForLatestRoute")();
    await Reflect.get(window, "firstLoads")();
    // What the change leaves for after its frame.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(() => setTimeout(resolve))));
  }, route);
}

/** Notes what is dear on a page that has many screens, until it is asked for. */
function watchCosts(page: Page): Promise<void> {
  // Patches the page's own globals, so it counts from this call until the document is replaced.
  // Each wrapper passes the call on with its arguments and result unchanged.
  return page.evaluate(() => {
    const counts = { signed: 0, written: 0, measured: 0, lookedUp: 0, stored: 0, addressesParsed: 0 };
    const costs = { searches: [] as string[], touched: [] as string[], ...counts };
    // Hands over the costs and starts again from zero. The copy is shallow, so fresh arrays are
    // assigned; emptying the old ones would also empty the result just taken.
    Reflect.set(window, "takeCosts", () => {
      const taken = { ...costs };
      Object.assign(costs, { searches: [], touched: [], ...counts });
      return taken;
    });
    new MutationObserver((changes) => {
      for (const { target } of changes) {
        // A change of text reports the text node, so its parent stands for it. The shallow clone
        // records only the element's own tag and attributes, which keeps a failure message
        // readable.
        const element = target instanceof Element ? target : target.parentElement;
        // A clock that counts down never stands.
        if (element && !element.closest("[data-duel-countdown]"))
          costs.touched.push((element.cloneNode() as Element).outerHTML);
      }
    }).observe(document.querySelector("main.screens") ?? document.body, {
      subtree: true,
      childList: true,
      attributes: true,
      characterData: true,
    });
    // Only construction is trapped. Static methods of URL still reach the original through the
    // proxy.
    window.URL = new Proxy(URL, {
      construct(target, args) {
        costs.addressesParsed++;
        return Reflect.construct(target, args);
      },
    });
    // The pattern lets "#list .row" pass, while ".row" and "#a, #b" are noted as searches of the
    // whole document.
    const { querySelector, querySelectorAll } = Document.prototype;
    // For a list of selectors the browser goes through the whole document, even if each begins with an id.
    const note = (selector: string) => /^#[^,]*$/.test(selector) || costs.searches.push(selector);
    // Noted whether or not anything is found, because collecting all matches cannot stop early.
    // The single lookup below is noted only when it comes back empty.
    Document.prototype.querySelectorAll = function (selector: string) {
      note(selector);
      return querySelectorAll.call(this, selector);
    };
    Document.prototype.querySelector = function (selector: string) {
      const found = querySelector.call(this, selector);
      // What is found ends the search.
      if (!found) note(selector);
      return found;
    };
    const { stringify } = JSON;
    Reflect.set(JSON, "stringify", (...args: Parameters<typeof stringify>) => {
      // A replacer function as the second argument is the mark by which these tests recognise a
      // reply being signed for comparison.
      if (typeof args[1] === "function") costs.signed++;
      const text = stringify(...args);
      // Only text above 5000 characters counts, so small values are ignored. Stringify may return
      // undefined, and then the comparison is false.
      if (text?.length > 5000) costs.written++;
      return text;
    });
    const { transaction } = IDBDatabase.prototype;
    // The database's name decides the counter. The mode is not looked at, so reading transactions
    // count too, even under "stored".
    IDBDatabase.prototype.transaction = function (...args) {
      if (this.name === "tarkel-operations-offline") costs.lookedUp++;
      if (this.name.startsWith("tarkel-scoped-reads")) costs.stored++;
      return transaction.apply(this, args);
    };
    const { encode } = TextEncoder.prototype;
    TextEncoder.prototype.encode = function (text) {
      // Encoding a long text counts as measuring it, with the same limit of 5000 characters as
      // above.
      if (text && text.length > 5000) costs.measured++;
      return encode.call(this, text);
    };
  });
}

function takeCosts(page: Page) {
  return page.evaluate(() => Reflect.get(window, "takeCosts")());
}

/** Of a live refresh that reads the screen anew and finds everything as it was. */
async function costsOfTick(app: App, page: Page) {
  // Raising the cursor without changing any data makes the refresh read anew and receive what it
  // already had.
  raiseCursor(app.world, app.world.cities[0] ?? null);
  // Drops what was counted earlier, so the result covers this tick alone.
  await takeCosts(page);
  await page.evaluate(async () => {
    await Reflect.get(window, "liveRefresh").tick();
    // Copies are stored in an idle moment.
    await new Promise((resolve) => setTimeout(resolve, 1000));
  });
  return takeCosts(page);
}

test("going back to a screen searches nothing that is out of sight and compares no reply", async ({ app }) => {
  const page = await app.open("owner", { route: "team" });
  // Both screens are visited before counting starts, so building them for the first time is not
  // charged to the return.
  for (const route of ["tasks", "team"]) await goTo(page, route);
  await watchCosts(page);
  // Every attempt is a full round with its own costs, since taking them resets the counters. One
  // clean round is enough.
  const goRound = async () => {
    for (const route of ["tasks", "team"]) await goTo(page, route);
    return takeCosts(page);
  };
  // What follows the first frame may still come during the first rounds.
  await expect.poll(goRound).toMatchObject({ searches: [], signed: 0 });
});

test("who comes back to a screen finds its figures standing: no text gives way before there is news", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "tasks" });
  const routes = [
    "leaderboard",
    "home",
    "dir",
    "approvals",
    "summary",
    "points",
    "duels",
    "documents",
    "team",
    "staff",
    "analysis",
    "payroll",
  ];
  for (const route of routes) {
    // Leaves for the tasks, watches the hidden screen, then returns to it. Each attempt has its
    // own array, so changes seen by an earlier observer are not mixed into the result.
    const textsChanged = async () => {
      await goTo(page, "tasks");
      const place = page.locator(`[data-route-page="${route}"]`).first();
      await place.evaluate((screen) => {
        const changed: (string | null)[] = [];
        Reflect.set(window, "changedTexts", changed);
        const observer = new MutationObserver((changes) => {
          for (const { target, addedNodes, removedNodes } of changes) {
            const isClock = target.parentElement?.closest("[data-duel-countdown]");
            // Nodes added or removed with nothing but blank text do not count as a change of
            // figures.
            const hasText = [...addedNodes, ...removedNodes].some((node) => node.textContent?.trim());
            if (!isClock && (target instanceof Text || hasText)) changed.push(target.textContent);
          }
        });
        // Attributes are deliberately outside this watch: a class may change on return, a text may
        // not.
        observer.observe(screen, { subtree: true, childList: true, characterData: true });
      });
      await goTo(page, route);
      return page.evaluate((): unknown => Reflect.get(window, "changedTexts"));
    };
    // The first visit fills the screen; only later returns are judged.
    await goTo(page, route);
    await expect.poll(textsChanged, { message: route }).toEqual([]);
  }
});

test("a live refresh that finds nothing new touches nothing, searches nothing out of sight, and neither asks nor writes the device's copies", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "team" });
  await watchCosts(page);
  const routes = ["summary", "home", "leads", "inventory", "finance", "tasks", "today", "duels", "posts", "points"];
  for (const route of routes) {
    await goTo(page, route);
    // Only the listed costs have to be zero. Signing, writing and storing are not mentioned, so
    // the match leaves them free.
    const nothing = { touched: [], searches: [], measured: 0, lookedUp: 0, addressesParsed: 0 };
    await expect.poll(() => costsOfTick(app, page), { message: route, timeout: 20_000 }).toMatchObject(nothing);
  }
});

test("what hiring asks every minute, on any screen, touches nothing either", async ({ app }) => {
  const page = await app.open("owner", { route: "leads" });
  // The screen must have finished its own start before the costs are watched.
  await expect(page.locator('#leadsPage [data-ha-control="edit"]')).toBeEnabled();
  await watchCosts(page);
  // Requests without a status are still waiting for their answer, so only completed reads are
  // counted.
  const answered = () => app.switches.requests({ path: /attendance\/city/ }).filter(({ status }) => status).length;
  const costsOfRead = async () => {
    const before = answered();
    await takeCosts(page);
    await page.evaluate("syncHiringAttendanceService()");
    await expect.poll(answered).toBeGreaterThan(before);
    // Leaves the page time to act on the reply, so that a needless redraw would be caught.
    await page.waitForTimeout(200);
    return takeCosts(page);
  };
  await expect.poll(costsOfRead, { timeout: 20_000 }).toMatchObject({ touched: [] });
});

test("the summary's table reads other cities' months one at a time, never beside its own, and does not renew them", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "tasks" });
  // The first city is the screen's own, the second is the next one the table reads, and up to two
  // more follow. The word boundary keeps a code from also matching a longer one that begins with
  // it.
  const [own, next, ...others] = app.world.cities.slice(0, 4).map(({ code }) => ({
    path: new RegExp(`^/api/summary\\?city=${code}\\b`),
  }));
  if (!own || !next) throw new Error("The world has too few cities");
  const asked = () => [next, ...others].map((month) => app.switches.requests(month).length);
  // With four cities this is [1, 0, 0]: the next city asked once, the remaining two not yet.
  const onlyNext = [1, ...others.map(() => 0)];
  const heldNext = app.switches.hold(next);
  await goTo(page, "summary");
  // From here the next city's read hangs, and the others have to wait behind it.
  await heldNext.hit;

  const heldOwn = app.switches.hold(own);
  raiseCursor(app.world, app.world.cities[0] ?? null);
  // Not awaited, because its read of the own month is about to be held; it is awaited after the
  // release.
  const tick = page.evaluate("liveRefresh.tick()");
  await heldOwn.hit;
  // The next city is now free to finish, but the own month is still being read. The pause gives a
  // wrongly started read time to show, and the counts must stay as they were.
  heldNext.off();
  await page.waitForTimeout(600);
  expect(asked()).toEqual(onlyNext);
  heldOwn.off();
  await tick;
  // One request for each of the other cities, [1, 1, 1] in the example of four.
  const each = asked().map(() => 1);
  await expect.poll(asked).toEqual(each);

  await goTo(page, "tasks");
  // Six minutes pass on another screen. Returning to the table must not ask for the other months
  // again, so the counts stay the same.
  await app.fastForward(6 * 60_000);
  await goTo(page, "summary");
  await page.waitForTimeout(300);
  expect(asked()).toEqual(each);
});

test("a worker keeps replies that say nothing new from the page, and hands over the first one that does", async ({
  app,
}) => {
  const page = await app.open("manager", { route: "finance", serviceWorker: true });
  // Until the worker controls the page, requests go past it and the test would prove nothing.
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 40_000 });
  await page.evaluate(() => {
    const made = { count: 0 };
    // Counts the responses that the page's own code constructs. Those the browser creates for a
    // plain fetch do not pass through this constructor.
    window.Response = new Proxy(Response, {
      construct(target, args) {
        made.count++;
        return Reflect.construct(target, args);
      },
    });
    Reflect.set(window, "takeReplies", () => {
      const { count } = made;
      made.count = 0;
      return count;
    });
  });
  const expenses = () => app.switches.requests({ path: "/api/expenses" }).length;
  // Tells two things apart: whether the server was asked for the expenses at all, and how many
  // replies then reached the page. Without the first, a quiet page could simply mean that no read
  // took place.
  const tick = async () => {
    const before = expenses();
    raiseCursor(app.world, app.world.cities[0] ?? null);
    await page.evaluate("takeReplies()");
    await page.evaluate("liveRefresh.tick()");
    return { hasRead: expenses() > before, replies: await page.evaluate("takeReplies()") };
  };
  // The cursor's own reply always comes.
  await expect.poll(tick, { timeout: 30_000 }).toEqual({ hasRead: true, replies: 1 });

  // A real change, in contrast to the bare cursor raised above. The total expected below, 9554,
  // takes in these 7654 on top of 1900.
  const expense = { kind: "expense", date: TEST_DATE, amount: 7654, category: "Прочее", city: "severogorsk" };
  await app.api("admin").post("/api/expenses", expense);
  await expect(page.locator("#financePage")).toContainText(/Ждут одобрения9\s554/);
});

test("replies that say the same under a newer boundary are neither compared, written out nor stored again", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "tasks" });
  await watchCosts(page);
  // The fields left after route, tab and path are collected as the costs that must be zero, so
  // each entry states its own demands.
  for (const { route, tab, path, ...nothing } of [
    { route: "summary", path: "/api/summary", signed: 0, written: 0, stored: 0 },
    // The plans' copies are of one state, so they are stored together.
    { route: "regional", path: "/api/regional/network/today", signed: 0 },
    { route: "regional", tab: "[data-reg-view=summary]", path: "/api/reg-summary", signed: 0, written: 0, stored: 0 },
    { route: "finance", path: "/api/expenses", signed: 0, written: 0, stored: 0 },
  ]) {
    // A tab is clicked on the screen that is already open, so its entry must directly follow the
    // one that opens that screen.
    if (tab) await page.locator(tab).click();
    else await goTo(page, route);
    const readsOf = () => app.switches.requests({ path }).length;
    const tick = async () => {
      const before = readsOf();
      const costs = await costsOfTick(app, page);
      // Including the read in the match keeps a tick that fetched nothing from passing as a cheap
      // one.
      return { ...costs, hasRead: readsOf() > before };
    };
    await expect.poll(tick, { message: route, timeout: 30_000 }).toMatchObject({ ...nothing, hasRead: true });
  }
});

test("a screen's first reads leave together with its files, and it takes them all", async ({ app }) => {
  // Screens whose script bears another name than their route; the rest fall back to the route
  // itself.
  const areas = { duels: "arena", finance: "expenses", interviews: "hiring", leads: "hiring", recruiting: "hiring" };
  // Who lacks a right for one of them would get a refusal, and the test with it.
  const visits = [
    [
      "manager",
      "home summary shifts team payroll analysis points staff inventory leaderboard documents galleries posts",
    ],
    ["manager", "settings duels finance interviews"],
    // The same files as those of the interviews, which come but once to a page.
    ["manager", "leads"],
    ["manager", "recruiting"],
    ["owner", "recruiting"],
  ] as const;
  // Each visit opens a new page, so files loaded during an earlier one are not already present.
  for (const [login, routes] of visits) {
    const page = await app.open(login, { route: "tasks" });
    // What a first look at the cursor learns makes reads worthless that are on their way.
    const look = () => page.evaluate("liveRefresh.tick()");
    const looks = () => app.switches.requests({ path: "/api/live-cursor" }).length;
    const before = looks();
    // A tick may pass without asking for the cursor, so it is repeated until a request is seen.
    await expect.poll(() => look().then(looks)).toBeGreaterThan(before);
    // The arena shows the date that somebody has chosen.
    await page.evaluate("openBusinessDate('2026-07-10')");
    for (const route of routes.split(" ")) {
      await look();
      const from = app.switches.requests().length;
      // While the screen's file is held its code cannot run, so reads that leave now were sent
      // ahead of it.
      const files = app.switches.hold({ path: `/assets/js/${Reflect.get(areas, route) ?? route}.js` });
      const opened = goTo(page, route);
      await files.hit;
      // On a weak line people press again.
      await page.evaluate("void applyRoute()");
      // The keys are path and query together, in the form the request log is compared with further
      // down.
      const waiting = () => page.evaluate(() => [...(globalThis.TarkelEarlyReads?.keys() ?? [])]);
      const ahead = await waiting();
      const timesAsked = () => {
        // Only requests made after this screen's opening began are counted, so the same address
        // read for an earlier screen does not disturb the result.
        const asked = app.switches.requests().slice(from);
        return ahead.map((read) => asked.filter(({ path, query }) => path + query === read).length);
      };
      const once = ahead.map(() => 1);
      // An empty list would satisfy the comparison below without any read having been sent ahead.
      expect(once, route).not.toEqual([]);
      // The second applyRoute above must not double a read: each address waiting has been asked
      // for exactly once.
      await expect.poll(timesAsked, { message: route }).toEqual(once);
      files.off();
      await opened;
      // With the file released, the screen must have collected every waiting reply and left none
      // behind.
      await expect.poll(waiting, { message: route }).toEqual([]);
    }
  }
});

test("a list of galleries that comes as it was changes nothing on the managers' screen", async ({ app }) => {
  const page = await app.open("owner", { route: "galleries" });
  const readsOf = () => app.switches.requests({ path: "/api/galleries/active" }).length;
  await page.locator("#galleriesPage").evaluate((screen) => {
    const changed: (string | null)[] = [];
    const observer = new MutationObserver((changes) => changed.push(...changes.map((each) => each.target.textContent)));
    observer.observe(screen, { subtree: true, childList: true, attributes: true, characterData: true });
    // Splice returns the changes and empties the same array, which the observer goes on filling.
    Reflect.set(window, "takeChanges", () => changed.splice(0));
  });
  // Clears earlier changes, lets ten seconds pass on the clock until the list is read again, then
  // reports what changed on the screen.
  const changesOfRead = async () => {
    const before = readsOf();
    raiseCursor(app.world, app.world.cities[0] ?? null);
    await page.evaluate("takeChanges()");
    await app.fastForward(10_000);
    await expect.poll(readsOf).toBeGreaterThan(before);
    await page.evaluate("liveRefresh.tick()");
    return page.evaluate("takeChanges()");
  };
  // Once a minute the time changes that the screen shows.
  await expect.poll(changesOfRead, { timeout: 60_000 }).toEqual([]);
});

test("the cabinet looks once at the device for each read of its galleries", async ({ app }) => {
  const page = await app.open("photographer", { phone: true });
  await page.locator('#portalTabs [data-portal-tab="photos"]').dispatchEvent("click");
  await page.locator("#galleryList .gallery-card").first().waitFor();
  await watchCosts(page);
  const readsOf = () => app.switches.requests({ path: "/api/my/galleries" }).length;
  // Gives the average per read, as more than one may fall into the time skipped: 12 transactions
  // over 2 reads make 6, which is under the limit of 10. The poll before it makes sure that the
  // divisor is at least one.
  const transactionsOfRead = async () => {
    const before = readsOf();
    await takeCosts(page);
    await app.fastForward(15_000);
    await expect.poll(readsOf).toBeGreaterThan(before);
    await page.waitForTimeout(1000);
    return (await takeCosts(page)).lookedUp / (readsOf() - before);
  };
  // What else the cabinet does by the clock may fall into the same moment.
  await expect.poll(transactionsOfRead, { timeout: 60_000 }).toBeLessThan(10);
});

test("a screen and each period chosen on it are read once, and again if something changed while they were", async ({
  app,
}) => {
  const page = await app.open("owner", { route: "tasks" });
  const readsOf = (path: string | RegExp) => app.switches.requests({ path }).length;
  /** Until the live refresh has looked twice: what it reads anew it does after the first look. */
  const ticks = async () => {
    const before = readsOf("/api/live-cursor");
    await expect
      .poll(async () => {
        await page.evaluate("liveRefresh.tick()");
        return readsOf("/api/live-cursor") - before;
      })
      .toBeGreaterThan(1);
  };
  /** How often it is read for what a person does. */
  async function countReads(path: string | RegExp, act: () => Promise<unknown>): Promise<number> {
    const before = readsOf(path);
    await act();
    // Waits for the first read and only then for the ticks, which give a superfluous second one
    // the chance to appear in the count.
    await expect.poll(() => readsOf(path)).toBeGreaterThan(before);
    await ticks();
    return readsOf(path) - before;
  }
  // Returns an action to be run later by countReads. The search is limited to the screen not
  // hidden, since left screens stay in the document with the same marks.
  const choose = (mark: string) => () => page.locator(`[data-route-page]:not([hidden]) [${mark}]`).first().click();

  // Lets the start settle, so that its own refreshes are not counted for the first screen.
  await ticks();
  const leaderboard = "/api/gamification/leaderboard";
  expect(await countReads(leaderboard, () => goTo(page, "leaderboard"))).toBe(1);
  expect(await countReads(leaderboard, choose('data-lbb-period="day"'))).toBe(1);
  // Opening the summary must also read the marks just once, and that is measured over the same
  // visit.
  const marks = readsOf("/api/shipment-marks");
  expect(await countReads(/^\/api\/summary\?city=severogorsk/, () => goTo(page, "summary"))).toBe(1);
  expect(readsOf("/api/shipment-marks") - marks).toBe(1);
  expect(await countReads("/api/analysis/insights", () => goTo(page, "analysis"))).toBe(1);
  expect(await countReads("/api/expense-categories", () => goTo(page, "finance"))).toBe(1);
  expect(await countReads("/api/regional/network/today", () => goTo(page, "dir"))).toBe(1);
  for (const mark of ['data-ddbt-view="cities"', "data-dirb-prev", 'data-ddbt-view="finance"'])
    expect(await countReads("/api/dir-summary", choose(mark)), mark).toBe(1);

  await goTo(page, "leaderboard");
  // The reply is held back once, so the change below falls between the request and its answer.
  const held = app.switches.holdReply({ path: leaderboard, times: 1 });
  // Not awaited yet, because it cannot finish before the reply is released.
  const reads = countReads(leaderboard, choose('data-lbb-period="month"'));
  await held.hit;
  raiseCursor(app.world, null);
  held.off();
  // The held read counts as one, and the cursor raised during it calls for one more.
  expect(await reads).toBe(2);
});

test("the memes' films turn within the file, and stand while their screen is left", async ({ app }) => {
  const page = await app.open("owner", { route: "leaderboard" });
  const film = page.locator("#lbbPodium .meme video");
  const stands = () => film.evaluate((video: HTMLVideoElement) => video.paused);
  await expect.poll(stands).toBe(false);
  // A film longer than 30 seconds carries its repetitions inside the file.
  expect(await film.evaluate((video: HTMLVideoElement) => video.duration)).toBeGreaterThan(30);
  await goTo(page, "tasks");
  // Leaving the screen must pause the film, and coming back must start it again without a click.
  await expect.poll(stands).toBe(true);
  await goTo(page, "leaderboard");
  await expect.poll(stands).toBe(false);
});
