import { expect, test } from "vitest";
import { payrollRange } from "./calendar";

test.each([
  ["2028-02", "3", "2028-02-21", "2028-02-29"],
  ["2026-02", "month", "2026-02-01", "2026-02-28"],
  ["2026-12", "3", "2026-12-21", "2026-12-31"],
  ["2026-04", "2", "2026-04-11", "2026-04-20"],
])("of %s, the period %s runs from %s to %s", (month, decade, from, to) => {
  expect(payrollRange(month, decade)).toEqual({ from, to });
});
