import { expect, test, vi } from "vitest";
import type { DayChecksSnapshot } from "../../../contracts/checks";
import { TEST_DATE } from "../../../server/in-process";
import { indexChecks } from "../checks/indexes";
import type { Mishap } from "../line.fixture";
import { startEvening } from "../workday.fixture";

/**
 * A well-formed answer with no checks; the cases below change it through reply, so what they alter
 * is the reason for a refusal.
 */
const EMPTY_DAY = {
  ok: true,
  date: TEST_DATE,
  items: [],
  total: 0,
  count: 0,
  voidedCount: 0,
  byPhotographer: [],
  events: [],
};

/** A page that shows the evening's checks. */
async function openChecks() {
  const evening = startEvening();
  const page = await evening.open({ unloaded: true });
  const { state, line } = page;
  // Besides counting, it writes the indexed snapshot into the state, where shown finds the total.
  const painted = vi.fn((snapshot: DayChecksSnapshot) => void Object.assign(state, indexChecks(snapshot)));
  const clearWorkdayChecks = () =>
    Object.assign(state, { _dayChecksData: { items: [], events: [], total: 0 }, _checksSig: "" });
  Object.assign(page.context.view, { renderChecksBoard: painted, clearWorkdayChecks });
  await evening.clock.until(page.screen.loadWorkDay());
  await evening.clock.pass();
  // Opening the page paints too; the tests count from zero after it.
  painted.mockClear();
  return {
    ...evening,
    page,
    painted,
    // The clock is driven until the read settles, so delays and timeouts pass without real
    // waiting.
    read: () => evening.clock.until(page.screen.loadCityChecks({ live: true })),
    shown: () => [state._workdayChecksReadStatus?.status, state._dayChecksData?.total],
    reads: () => line.sent.filter(({ path }) => path === "/api/checks").length,
    befall(mishap: Mishap, path = "/api/checks") {
      // The mishap hits one path, and requests to other paths go through as usual.
      line.mishapOf = (request) => (request.path === path ? mishap : undefined);
    },
  };
}

const TOTAL = 40_850;

test("a live read paints only what has changed", async () => {
  const { read, painted, shown, server } = await openChecks();
  // The read succeeds but brings nothing new, hence true with no painting.
  expect([await read(), painted.mock.calls.length, shown()]).toEqual([true, 0, ["ready", TOTAL]]);
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 150 });
  expect([await read(), painted.mock.calls.length, shown()]).toEqual([true, 1, ["ready", TOTAL + 150]]);
});

test("a photographer's first check is shown only together with the shift that it opened", async () => {
  const { read, page, shown, server, befall } = await openChecks();
  server.switches.deliverCheck({ employee: "Кирилл Беляев", amount: 900 });
  // The checks themselves arrive, but the workday with the new shift does not. The read counts as
  // failed and the old total stays, so no check appears without its row.
  befall("busy", "/api/work-day");
  expect([await read(), shown()]).toEqual([false, ["ready", TOTAL]]);
  page.line.heal();
  expect([await read(), shown(), page.row("Кирилл Беляев").revenue]).toEqual([true, ["ready", TOTAL + 900], "900"]);
});

const reply = (change: object) => ({ status: 200, body: { ...EMPTY_DAY, ...change } });

// The first three cases spoil the transport. The others are answers with status 200 whose content
// must be refused: a wrong date, a negative amount, counts that are text or fractional, and a
// saving time ahead of the clock.
test.each<[string, Mishap]>([
  ["no connection", "cut"],
  ["no answer", "silence"],
  ["a proxy's page", "reply-garbled"],
  ["another date", reply({ date: "2026-07-15" })],
  ["a negative check", reply({ items: [{ amount: -1 }] })],
  ["a count sent as text", reply({ count: "3" })],
  ["a fractional count", reply({ byPhotographer: [{ amount: 1, count: 1.5 }] })],
  ["a copy saved in the future", reply({ offlineSavedAt: 9e15 })],
])("after %s the confirmed checks stay, marked, and are read again by themselves", async (_what, mishap) => {
  const { read, shown, befall, page, clock } = await openChecks();
  befall(mishap);
  expect([await read(), shown()]).toEqual([false, ["error", TOTAL]]);
  page.line.heal();
  // No read is called here: within these 8 seconds the page has to repeat it by itself.
  await clock.pass(8000);
  expect(shown()).toEqual(["ready", TOTAL]);
});

test("a saved copy is shown, but not as confirmed", async () => {
  const { read, shown, befall, clock } = await openChecks();
  // Saved one millisecond ago, so the time is plausible. The total of 5 replaces the old one, but
  // the status remains "error".
  befall(reply({ total: 5, offlineSavedAt: clock.now() - 1 }));
  expect([await read(), shown()]).toEqual([false, ["error", 5]]);
});

test("a denial takes the checks off the screen and is not retried", async () => {
  const { read, shown, befall, clock, reads } = await openChecks();
  befall({ status: 403, body: {} });
  // The total of 0 comes from clearWorkdayChecks, unlike other failures, which keep the last
  // confirmed sum.
  expect([await read(), shown()]).toEqual([false, ["error", 0]]);
  const readsSoFar = reads();
  // Far longer than the 8 seconds in which an ordinary failure is read again.
  await clock.pass(30_000);
  expect(reads()).toBe(readsSoFar);
});

test("a slow reply is dropped when a newer read, a save or another date came in between", async () => {
  const { page, clock, befall, painted, server, read } = await openChecks();
  // All three rounds share one page, and the change of date is not undone, so it stands last.
  const overtakers = [
    read,
    () => page.type("Вера Зимина", "bonus", "100").then(page.flush),
    () => Object.assign(page.state, { date: "2026-07-15" }),
  ];
  for (const overtake of overtakers) {
    // Gives the late reply something new; otherwise it would paint nothing even if it were
    // accepted.
    server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 100 });
    befall({ lateByMs: 6000 });
    const slow = page.screen.loadCityChecks();
    // Healed after the slow read has set out, so that the overtaking requests are not delayed as
    // well.
    page.line.heal();
    await overtake();
    // The overtaking read may paint by itself; what counts is painting by the slow reply.
    painted.mockClear();
    expect([await clock.until(slow), painted.mock.calls.length]).toEqual([false, 0]);
  }
});

test("a live read leaves a check that is being edited alone", async () => {
  const { page, read, shown, server } = await openChecks();
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 150 });
  Object.assign(page.context.view, { isCheckBeingEdited: () => true });
  // The new 150 is held back: the read reports false, yet the status stays "ready", since nothing
  // has failed.
  expect([await read(), shown()]).toEqual([false, ["ready", TOTAL]]);
});
