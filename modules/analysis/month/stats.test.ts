/*
 * Pins down the rules of the month's figures on small hand-made months: which days compete for
 * best and weakest, what state a calendar day gets, and how loosely a reply may be written. The
 * first two tests build days from cells, and the last two start from a raw reply.
 */
import { expect, it } from "vitest";
import { type Day, dayOfCells, parseSheet } from "./sheet";
import { calendarOf, countPast, statsOf } from "./stats";

const ASKED = { city: "a", cityTitle: "А", month: "2026-07", businessDate: "2026-07-16" };

function row(date: string, takings: number, exits = 1, isClosed = true): Day {
  // Places follow `COLUMN`: exits at 1, two hours at 8, takings at 9 and half of them as net at
  // 12.
  const cells = [date, exits, 0, 0, 0, 0, 0, 0, 2, takings, 0, 0, takings / 2];
  return dayOfCells(cells, { date, isClosed });
}

it("the best and the weakest closed day are the earliest of equals, and two days have no weakest", () => {
  const days = [row("2026-07-01", 50), row("2026-07-02", 90), row("2026-07-03", 90), row("2026-07-04", 10, 1, false)];
  const { best, worst, mean } = statsOf(days, "2026-07-04");
  // The open fourth day with 10 is neither the weakest nor in the mean: (50 + 90 + 90) / 3 is
  // 76.67, so 77.
  expect([best?.date, worst?.date, mean]).toEqual(["2026-07-02", "2026-07-01", 77]);
  expect(statsOf(days.slice(0, 2), "2026-07-04").worst).toBeUndefined();
});

it("a past day without a row is unknown, one without exits idle, and today is neither", () => {
  const days = [row("2026-07-01", 100), row("2026-07-02", 0, 0), row("2026-07-04", 0, 0)];
  const calendar = calendarOf({ month: "2026-07", todayDate: "2026-07-04" }, days, new Set(["2026-07-03"]));
  expect(calendar.slice(0, 5).map(({ state }) => state)).toEqual(["worked", "idle", "excluded", "idle", "ahead"]);
  // The fourth is idle too, but it is today, so one idle day is counted; the third is excluded and
  // therefore not unknown.
  expect([countPast(calendar, "idle", "2026-07-04"), countPast(calendar, "unknown", "2026-07-04")]).toEqual([1, 0]);
});

it("today's row is never closed, and a copy from the device tells its days by the first cell", () => {
  const rows = [
    { date: "2026-07-16", dayStatus: "closed", cells: ["16.07.2026", 1] },
    { cells: ["05.07.2026", 3] },
    { cells: ["Итого", 4] },
  ];
  // The reply names no day of its own, so `businessDate` decides which row is today's.
  const { days, total, pointShifts } = parseSheet({ ok: true, headers: [], rows }, ASKED);
  expect(days.map(({ date, exits, isClosed }) => [date, exits, isClosed])).toEqual([
    ["2026-07-16", 1, false],
    ["2026-07-05", 3, false],
  ]);
  expect([total, pointShifts]).toEqual([["Итого", 4], undefined]);
  expect(() => parseSheet({ ok: true, rows, month: "2026-06" }, ASKED)).toThrow();
});

it("a shift whose exits are not told is one exit, and its figures may be texts or absent", () => {
  const scopeShifts = [
    { date: "2026-07-16", revenue: 900 },
    { date: "2026-07-16", revenue: "900.00", exits: "0.50" },
  ];
  const { shifts } = parseSheet({ ok: true, rows: [], scopeShifts }, ASKED);
  expect(shifts).toMatchObject([
    { revenue: 900, exits: 1, photoSalary: 0 },
    { revenue: 900, exits: 0.5, photoSalary: 0 },
  ]);
});
