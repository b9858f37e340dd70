/*
 * Checks `potentialOf` on days built through `dayOfCells`, so the takings pass through the same
 * row parsing that the sheet module provides.
 */
import { expect, it } from "vitest";
import { dayOfCells, type MonthSheet } from "../month/sheet";
import { potentialOf } from "./pace";

function sheet(month: string, todayDate: string, takings: Record<number, number>): MonthSheet {
  const days = Object.entries(takings).map(([day, amount]) => {
    const cells = ["", 1, 0, 0, 0, 0, 0, 0, 5, amount];
    return dayOfCells(cells, { date: `${month}-${day.padStart(2, "0")}`, isClosed: true });
  });
  return {
    month,
    todayDate,
    days,
    cityTitle: "",
    headers: [],
    total: undefined,
    shifts: [],
    pointShifts: [],
    addonCompany: 0,
    forecast: null,
  };
}

it("the potential lifts the days below the mean of the best five, and takes nothing from the others", () => {
  // The best five sum to 600, a mean of 120: four days lack 20 each, the sixth lacks 100, and the
  // day of 200 adds nothing.
  const { days } = sheet("2026-07", "2026-07-20", { 1: 100, 2: 100, 3: 100, 4: 100, 5: 200, 6: 20 });
  expect(potentialOf(days)).toEqual({ top: 120, more: 4 * 20 + 100 });
});
