/*
 * Drives the route timer by hand through its published methods and reads the outcome from its
 * snapshot. The timer is one shared object, so its switch and records are reset after each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { screenPerformance as timing } from "./screen-performance";

const outcomes = () =>
  timing.snapshot().map(({ route, visit, status, dataSettled }) => `${route} ${visit} ${status} ${dataSettled}`);

// Switching off comes first, since it may write a last "disabled" record, which clearing then
// removes.
afterEach(() => {
  timing.enable(false);
  timing.clear();
});

test("it records nothing until it is switched on", () => {
  const token = timing.begin("today");
  timing.fail(token);
  expect([token, timing.snapshot()]).toEqual([null, []]);
});

test("every navigation ends in one record that says how", async () => {
  timing.enable();
  const loads = {
    today: () => Promise.resolve(),
    team: () => Promise.reject(new Error("refused")),
    posts: () => undefined,
  };
  for (const [route, load] of Object.entries(loads)) {
    const token = timing.begin(route);
    timing.shellReady(token);
    timing.trackCurrent(route, load());
    await vi.waitFor(() => expect(token?.done).toBe(true));
  }
  // Left open on purpose: beginning tasks supersedes it, and its visit is a repeat because today
  // was opened in the loop.
  timing.begin("today");
  timing.fail(timing.begin("tasks"));
  timing.begin("dir");
  timing.enable(false);
  expect(outcomes()).toEqual([
    "today first load-settled true",
    "team first load-error false",
    "posts first shell-only false",
    "today repeat superseded false",
    "tasks first module-error false",
    "dir first disabled false",
  ]);
});

test("it keeps the last fifty", () => {
  timing.enable();
  // Counts 0 to 50 make 51 records, so route-0 drops out.
  for (let count = 0; count <= 50; count++) timing.fail(timing.begin(`route-${count}`));
  expect([timing.snapshot().length, timing.snapshot()[0]?.route]).toEqual([50, "route-1"]);
});
