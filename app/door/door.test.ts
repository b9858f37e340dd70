/*
 * Drives `createDoor` through the names it hands out, with a real host over the shared state and a
 * fake `fetchEntry` in place of the network. Each test gives `setUp` the record that the area's
 * mount returns, then calls `door.names`, `ensure` or `startServices` and looks at the calls, the
 * toasts and the page. The door is new in each test, while the body is reset before each one and
 * the address carries over.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Host } from "../../contracts/host";
import type { BuiltEntry, Entry } from "../../contracts/screen";
import { state } from "../../shell/state";
import { createDoor } from "./door";
import { createHost } from "./host";

/**
 * One entry with a name of each kind that the tests need: `offers` loads the area, `ifLoaded`
 * answers undefined and `trueUntilLoaded` answers true until it is there. Tests that need another
 * mix spread this one and replace fields.
 */
const LISTS: BuiltEntry = {
  id: "payroll",
  area: "payroll",
  scripts: [],
  sheets: [],
  routes: ["payroll"],
  offers: ["openPayout"],
  ifLoaded: ["repaint"],
  trueUntilLoaded: ["flush"],
  startsFor: ["manager"],
};

/**
 * Three pieces with three destinations: the section goes into `main`, the `b` into the header and
 * the dialog to the end of the body.
 */
const MARKUP = `<section data-route-page="payroll"></section><b data-mount="header"></b><dialog></dialog>`;

function setUp(mount: (host: Host) => ReturnType<Entry["mount"]> & Record<string, unknown>, lists = LISTS) {
  const toast = vi.fn();
  // Rejects, so that a door which asks the host for something unexpected does not get a plausible
  // answer.
  const unused = () => Promise.reject(new Error("not asked for"));
  const host = createHost({
    state,
    toast,
    signal: new AbortController().signal,
    capture: () => () => true,
    confirm: unused,
    prompt: unused,
    danger: unused,
    selectCity: unused,
    navigate: unused,
    reveal: unused,
    load: unused,
    transport: { request: unused, readJsonSafe: unused },
  });
  const fetchEntry = vi.fn(async () => ({ markup: MARKUP, icons: {}, useSheets() {}, evaluate: () => ({ mount }) }));
  return { toast, fetchEntry, door: createDoor({ entries: [lists], fetchEntry, host }) };
}

// The door mounts into the header and `main`, so both must be there and empty. The warnings are
// muted because failed loads write them on purpose.
beforeEach(() => {
  document.body.innerHTML = `<header></header><main class="screens"></main>`;
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

test("only an offered name loads the area; early calls run in their order, and later ones at once", async () => {
  const heard: unknown[] = [];
  const { door, fetchEntry } = setUp(() => ({
    openPayout: (id: number) => heard.push(id),
    repaint: () => "painted",
    flush: async () => false,
  }));
  const { openPayout, repaint, flush } = door.names;
  // None of these two names may fetch: the count is still 0 after both calls.
  expect([repaint?.(), await flush?.(), fetchEntry.mock.calls.length]).toEqual([undefined, true, 0]);

  // `push` answers with the new length, so 1 and 2 show that 7 ran before 8. Calls with arguments
  // are not joined, yet both wait for one shared mount.
  expect(await Promise.all([openPayout?.(7), openPayout?.(8)])).toEqual([1, 2]);
  expect([openPayout?.(9), repaint?.(), await flush?.(), heard]).toEqual([3, "painted", false, [7, 8, 9]]);
  expect(fetchEntry).toHaveBeenCalledOnce();
  expect(document.querySelectorAll("main > section[hidden], header > b, body > dialog")).toHaveLength(3);
});

test("a call whose area did not come is told of and dropped; the next one loads it, with its markup once", async () => {
  const openPayout = vi.fn();
  const mount = vi.fn(() => ({ openPayout }));
  const { door, fetchEntry, toast } = setUp(mount);
  fetchEntry.mockRejectedValueOnce(new Error("cut"));
  mount.mockImplementationOnce(() => {
    throw new Error("broken");
  });
  // Awaited one by one, since calls made together would share one attempt. The first fails in the
  // fetch and the second in the mount, which makes two toasts; only 3 reaches the area. The markup
  // came with the second, and the third must not add it again.
  for (const id of [1, 2, 3]) await door.names.openPayout?.(id);
  expect([openPayout.mock.calls, toast.mock.calls.length]).toEqual([[[3]], 2]);
  expect(document.querySelectorAll("dialog")).toHaveLength(1);
});

test.each([
  ["not over the screen to which the person has gone on meanwhile", false],
  ["over the one whose address came with the press", true],
])("a dialog whose script comes late opens %s", async (_where, comesFirst) => {
  const opened: string[] = [];
  // Without routes the entry falls under the rule for late dialogs. `loadPayouts` does not match
  // the dialog pattern, so it has to run in both cases.
  const lists: BuiltEntry = { ...LISTS, routes: undefined, offers: ["openPayoutDialog", "loadPayouts"] };
  const names = { openPayoutDialog: () => opened.push("dialog"), loadPayouts: () => opened.push("payouts") };
  const { door } = setUp(() => names, lists);
  // As a card's press changes it: no `hashchange` follows.
  history.replaceState(null, "", comesFirst ? "#summary" : "#home");
  // The door notes the address during the press itself, before the next line changes it: "#home"
  // then differs from "#summary" and the dialog is dropped.
  const asked = [door.names.openPayoutDialog?.(), door.names.loadPayouts?.()];
  history.replaceState(null, "", "#summary");
  await Promise.all(asked);
  expect(opened).toEqual(comesFirst ? ["dialog", "payouts"] : ["payouts"]);
});

test("a button pressed twice on a weak line does what one press does", async () => {
  const toggled = vi.fn();
  const { door } = setUp(() => ({ toggleMenu: toggled }), { ...LISTS, offers: ["toggleMenu"] });
  const { toggleMenu } = door.names;
  // Both presses have no arguments and the same address, so the second gets the promise of the
  // first. Two runs would close the menu again.
  await Promise.all([toggleMenu?.(), toggleMenu?.()]);
  expect(toggled).toHaveBeenCalledOnce();
  // After the mount nothing is joined: each press goes straight to the area.
  toggleMenu?.();
  expect(toggled).toHaveBeenCalledTimes(2);
});

test("a listed name that the loaded area lacks is an error in the console, and nothing more", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const { door } = setUp(() => ({ open() {} }));
  await door.ensure("payroll");
  expect([door.names.repaint?.(), door.screenOf("payroll") !== undefined]).toEqual([undefined, true]);
  expect(logged).toHaveBeenCalledExactlyOnceWith("[module] payroll lists repaint and does not have it");
});

test("a service starts for its role only, and is asked for in silence until it comes", async () => {
  vi.useFakeTimers();
  const start = vi.fn();
  const { door, fetchEntry, toast } = setUp(() => ({ start }));
  door.startServices("photographer");
  expect(fetchEntry).not.toHaveBeenCalled();

  fetchEntry.mockRejectedValueOnce(new Error("cut"));
  door.startServices("manager");
  // The failed fetch is followed by a wait of 15 seconds, so one minute covers the second try.
  // That one succeeds and ends the loop: two fetches, one start and no toast.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([fetchEntry, start, toast].map(({ mock }) => mock.calls.length)).toEqual([2, 1, 0]);
});
