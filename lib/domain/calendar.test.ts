/*
 * Checks the bounds of payroll periods, the decade of a date and the stepping of months on fixed
 * inputs, so the results do not depend on the day of the run.
 */
import { expect, test } from "vitest";
import { addMonthsIso, cityMonthIso, decadeOf, payrollRange } from "./calendar";

// 2028 is a leap year, hence the 29th; the December row has to step into the next year to find its
// last day.
test.each([
  ["2028-02", "3", "2028-02-21", "2028-02-29"],
  ["2026-02", "month", "2026-02-01", "2026-02-28"],
  ["2026-12", "3", "2026-12-21", "2026-12-31"],
  ["2026-04", "2", "2026-04-11", "2026-04-20"],
])("of %s, the period %s runs from %s to %s", (month, decade, from, to) => {
  expect(payrollRange(month, decade)).toEqual({ from, to });
});

test("a month has three decades, and the last is as long as the month", () => {
  expect(["2026-07-10", "2026-07-11", "2026-07-21", "2026-07-31"].map(decadeOf)).toEqual(["1", "2", "3", "3"]);
});

test("a city's month turns by the city's clock, and what is no month is not stepped", () => {
  // This is 23:00 in Moscow, but 06:00 on 1 August in Vladivostok.
  const moment = new Date("2026-07-31T20:00:00Z");
  expect([cityMonthIso("Europe/Moscow", moment), cityMonthIso("Asia/Vladivostok", moment)]).toEqual([
    "2026-07",
    "2026-08",
  ]);
  expect([addMonthsIso("2026-01", -1), addMonthsIso("июль", 1)]).toEqual(["2025-12", "июль"]);
});
