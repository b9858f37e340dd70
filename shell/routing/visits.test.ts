/*
 * Drives createVisits with small fake screens that note the visits they are given. The tests
 * follow the abort signal of a visit, the calls of close, a change of city, failures inside a
 * screen, and a reveal that has to wait for the first loads.
 */
import { expect, test, vi } from "vitest";
import type { Screen, Visit } from "../../contracts/screen";
import { createVisits } from "./visits";

/**
 * `own` is spread last, so a test can add or replace a step.
 */
function notingScreen(own: Partial<Screen> = {}) {
  const seen: Visit[] = [];
  return { seen, close: vi.fn(), open: (visit: Visit): unknown => seen.push(visit), ...own };
}

test("every route change ends the visit, and only another screen closes this one", () => {
  const visits = createVisits();
  const expenses = notingScreen();
  visits.begin(expenses, "finance", "#finance-beta?month=2026-07");
  visits.begin(expenses, "finance-ad", "#finance-ad");
  // Read after both visits have begun: the first is aborted, the second still runs. A name ending
  // in "-beta" sets asksForBoard, and a fragment without "?" has no month.
  expect(expenses.seen.map((visit) => [visit.signal.aborted, visit.asksForBoard, visit.params.get("month")])).toEqual([
    [true, true, "2026-07"],
    [false, false, null],
  ]);
  expect(expenses.close).not.toHaveBeenCalled();

  visits.end();
  expect([expenses.seen[1]?.signal.aborted, visits.openScreen()]).toEqual([true, undefined]);
  expect(expenses.close).toHaveBeenCalledOnce();
});

test.each([
  ["opens anew", {}, [true, false]],
  ["keeps its visit when it has a step of its own", { cityChanged() {} }, [false]],
])("in another city a screen %s", (_what, own, ended) => {
  const visits = createVisits();
  const screen = notingScreen(own);
  visits.begin(screen, "team", "#team");
  visits.cityChanged();
  // Opening anew aborts the first visit and begins a second; with a step of its own the screen
  // keeps its single visit.
  expect(screen.seen.map(({ signal }) => signal.aborted)).toEqual(ended);
});

test("a screen that throws keeps nobody from going on", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const fail = () => {
    throw new Error("broken");
  };
  const visits = createVisits();
  const next = notingScreen();
  visits.begin({ open: fail, mayLeave: fail, close: fail }, "team", "#team");
  expect(await visits.mayLeave({ reason: "route", isWanted: () => true })).toBe(true);
  visits.begin(next, "tasks", "#tasks");
  // open, mayLeave and close log one error each, hence three, and the next screen still opens.
  expect([next.seen.length, logged.mock.calls.length]).toEqual([1, 3]);
});

test.each([true, false])("a record is revealed after the first loads, if the person has stayed: %s", async (stays) => {
  const visits = createVisits();
  const reveal = vi.fn();
  let arrive = () => {};
  const load = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  visits.begin({ open: () => load, reveal }, "team", "#team");
  const revealed = visits.reveal({ kind: "employee", id: 4 });
  await Promise.resolve();
  expect(reveal).not.toHaveBeenCalled();
  // Ending the visit before the load arrives makes reveal answer false without asking the screen.
  if (!stays) visits.end();
  arrive();
  expect([await revealed, reveal.mock.calls.length]).toEqual([stays, Number(stays)]);
});
