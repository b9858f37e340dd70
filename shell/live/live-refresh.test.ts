/*
 * Drives the live refresh against a faked network, clock and open screen, and checks when a screen
 * is reloaded, held back or left. Each test calls setUp with a partial screen, changes the cursor
 * or the profile answer, then ticks or wakes and compares the seconds of the reloads with the
 * expected ones. The tests share the module-wide state and liveRefresh records, which are put back
 * before every test. The first group covers single ticks, the second the return to a page, and the
 * last the regular check of the sign-in.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import type { LiveReloadContext } from "../../contracts/live";
import type { Screen } from "../../contracts/screen";
import { refreshCities } from "../city-shell/city-list";
import { invalidateEmployeeRoster } from "../directory/roster";
import { leaving } from "../leaving";
import { beginRoute } from "../on-screen";
import { loadUserPrefs } from "../preferences/user-prefs-sync";
import { visits } from "../routing/visits";
import { state } from "../state";
import { showToast } from "../toast/toast";
import { createLiveRefresh } from "./create-live-refresh";
import { liveRefresh } from "./live-refresh";
import { keepSignInChecked } from "./start";

// Vitest lifts these calls above the imports, so the modules under test already receive the fakes.
// What they would read from the server stays out of the counts below.
vi.mock("../city-shell/city-list", () => ({ refreshCities: vi.fn() }));
vi.mock("../directory/roster", () => ({ invalidateEmployeeRoster: vi.fn() }));
vi.mock("../preferences/user-prefs-sync", () => ({ loadUserPrefs: vi.fn() }));
vi.mock("../routing/nav-badges", () => ({ refreshNavBadges: vi.fn() }));
vi.mock("../toast/toast", () => ({ showToast: vi.fn() }));

/**
 * A deep copy taken before any test has run, because a shallow one would share its nested objects
 * with the live state.
 */
const startingState = structuredClone(state);
const atRest = { ...liveRefresh };

/**
 * The server's answer in setUp lists the same cities the other way round, so a check is confirmed
 * only if their order makes no difference to the profile key.
 */
const PROFILE = { role: "admin", accountId: "ab", cities: ["a", "b"] };

const reply = (body: object, init?: ResponseInit) => Response.json(body, init);

const OF_CITY: Partial<Screen> = { liveCity: () => "a" };
const BY_THE_MINUTE: Partial<Screen> = { ...OF_CITY, reloadsEveryMs: 60_000 };

const network = vi.fn<typeof fetch>();
/**
 * Counts since the last clearing of the mocks, which happens after every test.
 */
const cursorReads = () => network.mock.calls.filter(([url]) => String(url).startsWith("/api/live-cursor")).length;

function setUp(screen: Partial<Screen>) {
  // Tests change this very object. Each reply is built from it anew, so a change shows from the
  // next read on.
  const cursor: Record<string, unknown> = { ok: true, g: 1, c: 1 };
  const askProfile = vi.fn(async () => reply({ ok: true, user: { ...PROFILE, cities: ["b", "a"] } }));
  // Every address except the profile's is answered with the cursor.
  network.mockImplementation(async (url) => (url === "/api/me" ? askProfile() : reply(cursor)));
  const live = createLiveRefresh();
  // The timer calls the tick through the shared record, so without this line it would run the
  // empty one.
  liveRefresh.tick = live.tick;
  // True means that the reload was shown. Tests replace it with false or an error where a move
  // must stay open.
  const reload = vi.fn(async (_context: LiveReloadContext) => true);
  vi.spyOn(visits, "openScreen").mockReturnValue({ open() {}, reload, ...screen });

  /** Ticks once a second and tells the seconds at which the route was reloaded. */
  async function reloadsWithin(seconds: number): Promise<number[]> {
    // Seconds count from this call and not from the start of the test: after a first call for one
    // second, a 3 here is the fourth second since the opening.
    const times: number[] = [];
    for (let second = 0; second < seconds; second++) {
      const before = reload.mock.calls.length;
      await live.tick();
      if (reload.mock.calls.length > before) times.push(second);
      // Moves the clock without firing any timer, so the only ticks are those of this loop.
      vi.setSystemTime(Date.now() + 1000);
    }
    return times;
  }
  return { cursor, askProfile, live, reload, reloadsWithin };
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2026-07-16T12:00:00Z") });
  // Cloned again for each test, or the changes of one would reach the copy that the next starts
  // from.
  Object.assign(state, structuredClone(startingState), { profile: PROFILE, route: "opened" });
  Object.assign(liveRefresh, atRest);
  for (const way of ["forLogin", "reload"] as const) vi.spyOn(leaving, way).mockReturnValue();
  vi.stubGlobal("fetch", network);
  vi.stubGlobal("stopTeamChat", () => {});
  // Two fields, one within the container that some screens name for their edits and one beyond it.
  document.body.innerHTML = `<div id="table"><input id="inside"></div><input id="outside">`;
});
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

describe("a tick", () => {
  test("reloads on entering a scope, on a move of its own cursor and when the period is over", async () => {
    const { cursor, reload, reloadsWithin } = setUp(BY_THE_MINUTE);
    // A pause of exactly 60 seconds does not count as over yet, so the second reload comes at 61.
    expect(await reloadsWithin(63)).toEqual([0, 61]);
    // Only c belongs to the screen's city here: a move of g alone reloads nothing.
    cursor.g = 2;
    expect(await reloadsWithin(2)).toEqual([]);
    cursor.c = 2;
    expect(await reloadsWithin(2)).toEqual([0]);
    expect(reload).toHaveBeenLastCalledWith(expect.objectContaining({ moved: true, due: false, cursorPrimed: false }));
    // Another date is another scope, which reloads at once although neither the cursor nor the
    // period asks for it.
    state.date = "2026-06-01";
    expect(await reloadsWithin(2)).toEqual([0]);
  });

  test.each([{ state: "unknown" }, { g: -1 }, { c: 1.5 }, { ok: false }])(
    "goes by the clock alone after the cursor %j",
    async (fault) => {
      const { cursor, reloadsWithin } = setUp(OF_CITY);
      await reloadsWithin(1);
      // Except where the fault replaces c itself, c goes from 1 to 9. That must not count as a
      // move, because the answer as a whole is unusable.
      Object.assign(cursor, { c: 9 }, fault);
      // The opening reload came one second before this count, so 3 and 7 are seconds 4 and 8: the
      // first whole seconds after each usual pause of 3.5.
      expect(await reloadsWithin(8)).toEqual([3, 7]);
    },
  );

  test("asks for no cursor for a screen without a city", async () => {
    const { reload, reloadsWithin } = setUp({});
    // With no period of its own, the screen gets the usual one of 3.5 seconds, which whole-second
    // ticks round up to 4.
    expect(await reloadsWithin(9)).toEqual([0, 4, 8]);
    expect(cursorReads()).toBe(0);
    // What the opening has just read is not read again.
    expect(reload.mock.lastCall?.[0].currentSince).toBeLessThan(performance.now());
  });

  test("tries an unapplied move again after 2, 4 and 8 seconds, until it is shown", async () => {
    const { cursor, reload, reloadsWithin } = setUp(BY_THE_MINUTE);
    await reloadsWithin(1);
    cursor.c = 2;
    reload
      .mockResolvedValueOnce(false)
      .mockRejectedValueOnce(new Error("cut"))
      .mockResolvedValueOnce(false)
      .mockResolvedValueOnce(false);
    // The waits are 2, 4, 8 and 8 seconds, so they stop growing at 8. A thrown error counts like a
    // false, and the fifth try succeeds and ends the series.
    expect(await reloadsWithin(40)).toEqual([0, 2, 6, 14, 22]);
  });

  test("renews what the device has answered as soon as the cursor is read again, and only once", async () => {
    const { cursor, reloadsWithin } = setUp(BY_THE_MINUTE);
    await reloadsWithin(1);
    // The generation stays at 3, so one reload settles it and the four ticks after that find
    // nothing new.
    vi.stubGlobal("TarkelOfflineReads", { cachedReadGeneration: () => 3 });
    cursor.ok = false;
    expect(await reloadsWithin(5)).toEqual([]);
    cursor.ok = true;
    expect(await reloadsWithin(5)).toEqual([0]);
  });

  test("probes a screen whose read is heavy at most every five seconds and still reloads it on the minute", async () => {
    const { cursor, reload, reloadsWithin } = setUp({ ...BY_THE_MINUTE, isProbed: true });
    await reloadsWithin(1);
    // Each reload moves the cursor again, so every later tick finds a move and only the gap of
    // five seconds limits the probes. The assigned object is truthy, so the reload reports
    // success.
    reload.mockImplementation(async () => Boolean(Object.assign(cursor, { c: Number(cursor.c) + 1 })));
    cursor.c = 2;
    expect(await reloadsWithin(12)).toEqual([0, 5, 10]);
    await reloadsWithin(50);
    // Over the 63 seconds in all, the two full reads are the opening one and the one on the
    // minute. Probes must not postpone the latter.
    expect(reload.mock.calls.filter(([context]) => !context.probe)).toHaveLength(2);
  });

  test.each([
    { name: "a field of the route", editSel: "#table", focus: "inside", held: true },
    { name: "a field elsewhere", editSel: "#table", focus: "outside", held: false },
    { name: "any field, for a route that names none", focus: "outside", held: true },
    { name: "an open dialog", markup: "<dialog open></dialog>", held: true },
    { name: "a closed column editor", markup: `<div class="colcfg-pop" hidden></div>`, held: false },
    { name: "a drag", markup: `<div class="block-dragging"></div>`, held: true },
  ])("is held by $name: $held", async ({ editSel, focus = "", markup = "", held }) => {
    const { reloadsWithin } = setUp({ ...OF_CITY, edits: editSel });
    document.body.insertAdjacentHTML("beforeend", markup);
    // An empty id finds no element, so the cases without a focus leave the page's focus alone.
    document.getElementById(focus)?.focus();
    expect(await reloadsWithin(1)).toEqual(held ? [] : [0]);
  });

  test("leaves the move unacknowledged when somebody types during the reload", async () => {
    const { cursor, reload, reloadsWithin } = setUp(BY_THE_MINUTE);
    await reloadsWithin(1);
    cursor.c = 2;
    const seen: unknown[] = [];
    reload.mockImplementationOnce(async ({ canContinue }) => {
      // Stands for a key pressed while the read is on its way. The check compares this count with
      // the one it took at the start.
      liveRefresh.edits++;
      seen.push(liveRefresh.isQuiet, canContinue());
      return true;
    });
    // The reload returned true, yet the move is tried again 2 seconds later, because the check had
    // said no in between.
    expect(await reloadsWithin(6)).toEqual([0, 2]);
    expect([...seen, liveRefresh.isQuiet]).toEqual([true, false, false]);
  });

  test("searches for the fields of the screen once, and again when the page has changed", async () => {
    const { live, reload } = setUp({ ...OF_CITY, edits: "#table input" });
    // The search is counted by its selector, so that other lookups on the page do not disturb the
    // number.
    const search = vi.spyOn(Element.prototype, "querySelectorAll");
    onTestFinished(() => search.mockRestore());
    const searches = () => search.mock.calls.filter(([selector]) => selector === "#table input").length;
    const seen: unknown[] = [];
    reload.mockImplementationOnce(async ({ canContinue }) => {
      const first = searches();
      seen.push(canContinue(), canContinue(), searches() - first);
      // A change outside the container forces a new search, but that finds the same field, so the
      // answer stays yes.
      document.getElementById("outside")?.remove();
      seen.push(canContinue());
      await Promise.resolve();
      document.getElementById("table")?.append(document.createElement("input"));
      // By then the watch itself has heard of the change.
      await Promise.resolve();
      seen.push(canContinue());
      return true;
    });
    await live.tick();
    // The zero is the number of searches made by two checks of an unchanged page. The last answer
    // is no because the added input makes the list of fields longer.
    expect(seen).toEqual([true, true, 0, true, false]);
  });

  test("is joined by a second caller, and a navigation drops its result", async () => {
    const { live, reload } = setUp(BY_THE_MINUTE);
    const ticks = [live.tick(), live.tick()];
    // Runs before the awaited cursor read has come back, so the tick finds another route when it
    // goes on and must not reload.
    beginRoute();
    await Promise.all(ticks);
    expect([cursorReads(), reload.mock.calls.length]).toEqual([1, 0]);
  });

  test("reloads a screen that merges by itself also while somebody types", async () => {
    // Naming no edit containers, this screen would be held by the focused field if it did not
    // merge by itself.
    const { reloadsWithin } = setUp({ ...OF_CITY, mergesEveryMs: 3000 });
    document.getElementById("inside")?.focus();
    expect(await reloadsWithin(9)).toEqual([0, 4, 8]);
  });

  test("keeps a rebuilt page where the person has scrolled it meanwhile", async () => {
    const { live, reload } = setUp(BY_THE_MINUTE);
    const content = `<p style="height:9000px">1</p>`;
    document.body.innerHTML = content;
    reload.mockImplementation(async () => {
      scrollTo(0, 300);
      // Scroll events arrive later than the scrolling itself. Without this wait, the position of
      // 300 would not have been noted before the page is emptied.
      await new Promise((resolve) => document.addEventListener("scroll", resolve, { once: true }));
      document.body.innerHTML = "";
      scrollTo(0, 0);
      document.body.innerHTML = content;
      return true;
    });
    await live.tick();
    expect(document.documentElement.scrollTop).toBe(300);
  });
});

describe("a wake", () => {
  function backAfter(seconds: number) {
    const page = setUp(OF_CITY);
    // The length of the absence is measured from this moment.
    liveRefresh.hiddenAt = Date.now() - seconds * 1000;
    const screen = { open() {}, ...OF_CITY, reload: page.reload, resume: vi.fn(), keepDraft: vi.fn() };
    // Replaces the screen from setUp by one that can also send what waits and store a draft, with
    // the same reload mock.
    vi.mocked(visits.openScreen).mockReturnValue(screen);
    return { ...page, screen };
  }

  test.each([
    [120, 0],
    [121, 1],
  ])("after %i s asks for the profile %i times, then sends what waits and ticks", async (seconds, reads) => {
    const { askProfile, live, screen } = backAfter(seconds);
    await live.wake("return");
    expect(askProfile).toHaveBeenCalledTimes(reads);
    expect(screen.resume).toHaveBeenCalledOnce();
    expect(cursorReads()).toBe(1);
  });

  test.each([
    { answer: reply({}, { status: 403 }), way: "forLogin" as const },
    { answer: reply({ user: { ...PROFILE, can_approve: true } }), way: "reload" as const },
  ])("stores the draft and ends in $way", async ({ answer, way }) => {
    const { askProfile, live, screen } = backAfter(200);
    askProfile.mockResolvedValue(answer);
    await live.wake("return");
    // The order matters: once the page is left, nothing could store the draft any more.
    expect(screen.keepDraft).toHaveBeenCalledBefore(vi.mocked(leaving[way]));
    expect(state.bootHalted).toBe(true);
    expect(screen.resume).not.toHaveBeenCalled();
  });

  test("after a start from the device's copy joins its notes and menu to the account again", async () => {
    // No time has passed, so it is the offline start alone that calls for the check.
    const { live } = backAfter(0);
    state.offlineStartup = { profile: PROFILE, cities: [], city: "", savedAt: 0, portalMode: false };
    await live.wake("return");
    expect([state.offlineStartup, vi.mocked(loadUserPrefs).mock.calls.length]).toEqual([null, 1]);
  });

  test("goes on with other cities, without a new page", async () => {
    const { askProfile, live, screen } = backAfter(200);
    const user = { ...PROFILE, cities: ["a", "b", "c"] };
    // A new reply for each call, since the check asks a second time after the cities have changed
    // and a response body can be read only once.
    askProfile.mockImplementation(async () => reply({ user }));
    // Puts another profile object into the state. The check notices that and starts over, now with
    // a key that matches the server's answer.
    vi.mocked(refreshCities).mockImplementation(async () => void Object.assign(state, { profile: user }));
    await live.wake("return");
    expect(leaving.reload).not.toHaveBeenCalled();
    expect(screen.resume).toHaveBeenCalledOnce();
  });

  test("does not take a saved copy for the server's word", async () => {
    const { askProfile, live } = backAfter(200);
    // The person and rights match and the status is 200. The header alone marks the reply as a
    // saved copy, so access stays unconfirmed.
    askProfile.mockResolvedValue(reply({ user: PROFILE }, { headers: { "X-Tarkel-Offline": "saved" } }));
    await live.wake("return");
    expect(liveRefresh.awaitsAccess).toBe(true);
  });

  test("without a server complains once, asks ever more rarely, and at once when the person is back", async () => {
    const { askProfile, live } = backAfter(200);
    const start = Date.now();
    const seconds: number[] = [];
    askProfile.mockImplementation(async () => {
      seconds.push((Date.now() - start) / 1000);
      throw new Error("cut");
    });
    await live.wake("return");
    await vi.advanceTimersByTimeAsync(140_000);
    // All the times are multiples of the timer's 1.2 seconds: after the first question at 0 come
    // ticks 3, 16, 66 and 116. The gap grows to 60 seconds and stays there.
    expect(seconds).toEqual([0, 3.6, 19.2, 79.2, 139.2]);
    const calls = [showToast, invalidateEmployeeRoster].map((each) => vi.mocked(each).mock.calls.length);
    // One message and one clearing of the roster for all five failures, and no cursor read while
    // access is unconfirmed.
    expect([...calls, cursorReads()]).toEqual([1, 1, 0]);

    askProfile.mockResolvedValue(reply({ user: PROFILE }));
    // Comes less than a second after the last failed try and still asks, because a return does not
    // wait for the gap to pass.
    await live.wake("return");
    expect(liveRefresh.awaitsAccess).toBe(false);
    expect(cursorReads()).toBe(1);
  });

  test("that comes too soon after the last one still starts the timer again", async () => {
    const { live } = setUp(BY_THE_MINUTE);
    await live.wake("return");
    const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
    // With the page hidden, this only stops the timer, so the two seconds that follow bring no
    // read.
    live.restartTimer();
    await vi.advanceTimersByTimeAsync(2000);
    hidden.mockReturnValue(false);
    await live.wake("return");
    // Still the read of the first wake: the second came too soon for a tick of its own. The next
    // read, 1.2 seconds on, proves that the timer runs again.
    expect(cursorReads()).toBe(1);
    await vi.advanceTimersByTimeAsync(1200);
    expect(cursorReads()).toBe(2);
  });
});

test("a page that stays in front has its sign-in checked every hour", async () => {
  const { askProfile } = setUp(OF_CITY);
  state.authenticatedProfileAt = Date.now();
  keepSignInChecked();
  await vi.advanceTimersByTimeAsync(25 * 3_600_000);
  // The bounds are loose on purpose: the test fixes neither the exact moments nor the exact number
  // of checks, only that none is long overdue.
  expect(askProfile.mock.calls.length).toBeGreaterThanOrEqual(23);
  expect(Date.now() - state.authenticatedProfileAt).toBeLessThan(2 * 3_600_000);
});
