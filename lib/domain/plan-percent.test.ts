/*
 * Checks rounding on both sides of a reached plan: 99.6 is held at 99, while 100.6 rounds up to
 * 101.
 */
import { expect, test } from "vitest";
import { planPercent } from "./plan-percent";

test.each([
  [99_600, 100_000, 99],
  [100_000, 100_000, 100],
  [100_600, 100_000, 101],
  [500, 100_000, 1],
])("%i of a plan of %i reads %i per cent", (taken, plan, percent) => {
  expect(planPercent(taken, plan)).toBe(percent);
});
