/*
 * Checks where each leaderboard period begins, including an unknown one.
 */
import { expect, test } from "vitest";
import { ptopRange } from "./top-periods";

// A week counts today, so it goes back six days, here across the new year.
test.each([
  ["day", "2025-03-15", "2025-03-15"],
  ["week", "2025-01-03", "2024-12-28"],
  ["decade", "2025-03-10", "2025-03-01"],
  ["decade", "2025-03-20", "2025-03-11"],
  ["decade", "2025-03-31", "2025-03-21"],
  ["all", "2025-03-15", "2000-01-01"],
  ["quarter", "2025-03-15", "2025-03-01"],
])("the %s that ends on %s begins on %s", (period, today, from) => {
  expect(ptopRange(period, today)).toEqual({ from, to: today });
});
