import { expect, it } from "vitest";
import { dayOfCells, type MonthSheet } from "../month/sheet";
import { statsOf } from "../month/stats";
import { paceOf, potentialOf } from "./pace";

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

const june = sheet("2026-06", "2026-07-02", { 1: 100, 2: 100, 30: 800 });

it.each([
  ["the running month, by its finished days", sheet("2026-07", "2026-07-03", { 1: 100, 2: 200, 3: 5 }), june, 50, true],
  ["the first day of a month", sheet("2026-07", "2026-07-01", { 1: 5 }), june, null, false],
  ["a past month against the whole", sheet("2026-07", "2026-08-02", { 1: 100, 2: 400 }), june, -50, true],
  ["no month before", sheet("2026-07", "2026-07-02", { 1: 100 }), undefined, null, false],
])("the pace of %s", (_name, month, previous, change, isToMonth) => {
  expect(paceOf(month, statsOf(month.days), previous)).toEqual({ change, isToMonth });
});

it("the potential lifts the days below the mean of the best five, and takes nothing from the others", () => {
  const { days } = sheet("2026-07", "2026-07-20", { 1: 100, 2: 100, 3: 100, 4: 100, 5: 200, 6: 20 });
  expect(potentialOf(days)).toEqual({ top: 120, more: 4 * 20 + 100 });
});
