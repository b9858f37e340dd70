/*
 * Builds small months of shifts by hand and compares the exact sentences that `signalsOf` makes of
 * them. `days` lays amounts on consecutive dates, `weeks` lays equal Mondays and Tuesdays, and
 * both go through `shift`; `textsOf` wraps the result in a sheet and keeps the texts. Whole lists
 * are compared, so a case also proves that the other signals stay silent, and its dates and
 * amounts must keep clear of their limits.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { AnalysisShift } from "../../../contracts/analysis";
import { addDaysIso } from "../../../lib/domain/dates";
import { signalsOf } from "./signals";

beforeEach(() => void vi.stubGlobal("formatMoney", (amount: number) => `${Math.round(amount)} ₽`));

/**
 * `more` is spread last and wins over what is built here, while the keys follow from the names in
 * it. With a `startTime` the shift has 4 countable hours; without one the eligible counts are 0,
 * which keeps the star out of the other tests.
 */
function shift(date: string, revenue: number, more: Partial<AnalysisShift> = {}): AnalysisShift {
  const { employeeName = "Аня", pointName = "Пирс", exits = 1 } = more;
  const hours = more.startTime ? 4 : 0;
  const timeCoverage = {
    total: exits,
    eligible: hours && exits,
    eligibleRevenue: hours && revenue,
    eligibleHours: hours,
  };
  return {
    date,
    employeeName,
    employeeKey: employeeName.toLowerCase() || "-",
    pointName,
    pointKey: pointName.toLowerCase() || "-",
    revenue,
    exits,
    photoSalary: 0,
    internSalary: 0,
    plan: 0,
    level: "SH",
    dayStatus: "closed",
    isCurrent: false,
    startTime: "",
    timeCoverage: { open: 0, missing: 0, invalid: 0, excluded: 0, excludedRevenue: 0, rate: null, ...timeCoverage },
    ...more,
  };
}

/** On consecutive days. */
const days = (from: string, takings: number[], more: Partial<AnalysisShift> = {}) =>
  takings.map((revenue, index) => shift(addDaysIso(from, index), revenue, more));
/** Told once the month is over. */
function textsOf(pointShifts: AnalysisShift[], before: AnalysisShift[] = []): string[] {
  const month = pointShifts[0]?.date.slice(0, 7) ?? "";
  // `signalsOf` takes `pointShifts` alone from the sheet, so these values cannot change a text.
  const unread = { cityTitle: "", headers: [], total: undefined, addonCompany: 0, forecast: null };
  const sheet = { ...unread, month, todayDate: "2026-09-01", days: [], shifts: pointShifts, pointShifts };
  return signalsOf(sheet, before).map(({ text }) => text);
}

// The limits are met exactly: three days and 3000 a day count, two days or 2999 do not. 3700
// against 3000 is 23%, under the 25 needed.
it.each([
  [
    "a rise from the least that counts",
    [4000, 4000, 4000],
    [3000, 3000, 3000],
    ["Точка «Пирс»: +33% к прошлому месяцу (ср. 4000 ₽/день)"],
  ],
  ["a fall", [2000, 2000, 2000], [4000, 4000, 4000], ["Точка «Пирс»: −50% к прошлому месяцу (ср. 2000 ₽/день)"]],
  ["fewer days, each as good as before", [3000, 3000, 3000], [3000, 3000, 3000, 3000, 3000], []],
  ["too little before", [4000, 4000, 4000], [2999, 2999, 2999], []],
  ["two days only", [9000, 9000], [3000, 3000, 3000], []],
  ["a small move", [3700, 3700, 3700], [3000, 3000, 3000], []],
])("a point against the month before: %s", (_name, now, before, expected) => {
  expect(textsOf(days("2026-07-01", now), days("2026-06-01", before))).toEqual(expected);
});

// Three Mondays and Tuesdays.
const weeks = (...means: number[]) =>
  means.flatMap((mean, week) => days(addDaysIso("2026-07-06", week * 7), [mean, mean]));

// Both days of a week bring the same, so its average is the number given: 9000 to 12000 is +33%.
// If the open day counted, its week would average (9500 + 100) / 2 = 4800 and pass for a fall;
// without it one exit is left, too few to judge.
it.each([
  ["rises", weeks(9000, 10000, 12000), ["Аня растёт 3 недели подряд (+33% к ср. смене)"]],
  ["falls", weeks(10000, 9000, 8000), ["Аня снижается 3 недели подряд (−20%) — стоит поговорить"]],
  ["stands still for a week", weeks(10000, 10000, 12000), []],
  ["has one exit in a week", weeks(9000, 10000, 12000).slice(1), []],
  [
    "has an unfinished day, which is no fall",
    [
      ...weeks(10000, 9000),
      ...days("2026-07-20", [9500]),
      shift("2026-07-21", 100, { isCurrent: true, dayStatus: "open" }),
    ],
    [],
  ],
  ["has no name", weeks(9000, 10000, 12000).map((each) => ({ ...each, employeeKey: "-" })), []],
])("somebody who %s", (_name, now, expected) => {
  expect(textsOf(now)).toEqual(expected);
});

// Боря brings 12 × 4000 + 2 × 2000 = 52000 over 14 × 4 = 56 hours, hence 929. Аня has the same
// rate, and the stable sort keeps whoever appears first in the month.
it("the weakest weekday, the empty hours and the star of the month", () => {
  const hours = ["11:00", "12:30", "13:00", "14:00", "15:00", "16:00", "19:00"];
  // Four weeks, in which Sundays bring half; nobody starts at 17 or 18.
  const month = days(
    "2026-06-01",
    Array.from({ length: 28 }, (_, day) => (day % 7 === 6 ? 2000 : 4000)),
  ).map((each, day) => ({
    ...shift(each.date, each.revenue, { startTime: hours[day % 7], employeeName: day % 2 ? "Аня" : "Боря" }),
  }));
  // These two bring the month to the 30 shifts that empty hours need, and lift Tuesday and
  // Wednesday to 5000 a date, so the weekday means average 28000 / 7 = 4000. Вера makes 1000 an
  // hour, yet two exits are too few for the star.
  const more = days("2026-06-02", [4000, 4000], { startTime: "12:00", employeeName: "Вера" });
  expect(textsOf([...month, ...more])).toEqual([
    "Вс стабильно слабее: ср. 2000 ₽ против 4000 ₽ по месяцу",
    "Часы 17:00, 18:00 пустует — на смены в это время никто не выходил",
    "Лучший сбор за учтённый час: Боря — 929 ₽/час на 14 сменах с надёжным временем",
  ]);
  expect(textsOf(month)).not.toContain("Часы 17:00, 18:00 пустует — на смены в это время никто не выходил");
});
