// What narrows the days tab: a kind of day, and a point or a person. Every figure of the tab is computed from the days
// that are left.
import type { AnalysisCell, AnalysisShift } from "../../../contracts/analysis";
import { sumCoverage, tidyDecimal } from "../../../lib/domain/analysis";
import { datesOfMonth, weekdayIndex } from "../../../lib/domain/calendar";
import { dottedDate } from "../../../lib/domain/dates";
import { levelOfCode } from "../../../lib/domain/levels";
import { sumOf } from "../../../lib/domain/money";
import { averageDay } from "../../../lib/domain/verdicts";
import { COLUMN, COLUMNS, type Day, dayOfCells, LEVEL_COLUMNS, type MonthSheet } from "../month/sheet";

export const DAY_MODES = [
  ["all", "Все"],
  ["active", "Активные"],
  ["weekday", "Будни"],
  ["weekend", "Выходные"],
  ["hi", "Выше среднего"],
  ["lo", "Ниже среднего"],
  ["dec1", "I декада"],
  ["dec2", "II"],
  ["dec3", "III"],
] as const;
export type DayMode = (typeof DAY_MODES)[number][0];

/** By its key: one point or one person, never both. */
export interface Scope {
  kind: "point" | "person";
  key: string;
}

export interface DaysFilter {
  mode: DayMode;
  scope: Scope | undefined;
}

export const NO_FILTER: DaysFilter = { mode: "all", scope: undefined };

const isWeekend = (date: string) => weekdayIndex(date) >= 5;
const dayNumber = (date: string) => Number(date.slice(8));

/** The modes that the calendar alone decides, also for days without a row. */
const CALENDAR_MODES: Partial<Record<DayMode, (date: string) => boolean>> = {
  weekday: (date) => !isWeekend(date),
  weekend: isWeekend,
  dec1: (date) => dayNumber(date) <= 10,
  dec2: (date) => dayNumber(date) > 10 && dayNumber(date) <= 20,
  dec3: (date) => dayNumber(date) > 20,
};

/** The records that a scope is looked up in: a route counts for each of its points, a person's shift only once. */
export function shiftsIn(sheet: MonthSheet, { kind, key }: Scope): AnalysisShift[] {
  return kind === "point"
    ? (sheet.pointShifts ?? []).filter(({ pointKey }) => pointKey === key)
    : (sheet.shifts ?? []).filter(({ employeeKey }) => employeeKey === key);
}

function dayOfShifts(date: string, shifts: readonly AnalysisShift[], todayDate: string): Day {
  const timeCoverage = sumCoverage(shifts);
  const exits = tidyDecimal(sumOf(shifts, (shift) => shift.exits));
  const takings = sumOf(shifts, ({ revenue }) => revenue);
  const cells: AnalysisCell[] = Array.from({ length: COLUMNS }, () => 0);
  const put = (column: keyof typeof COLUMN, value: AnalysisCell) => {
    cells[COLUMN[column]] = value;
  };
  cells[0] = dottedDate(date);
  put("exits", exits);
  put("hours", timeCoverage.eligibleHours);
  put("takings", takings);
  put(
    "pay",
    sumOf(shifts, ({ photoSalary }) => photoSalary),
  );
  put(
    "trainerPay",
    sumOf(shifts, ({ internSalary }) => internSalary),
  );
  // The day's expenses belong to the city.
  put("net", null);
  put("perHour", timeCoverage.rate);
  put("perExit", exits > 0 ? takings / exits : null);
  put("payPerHour", null);
  put("mostTakings", Math.max(...shifts.map(({ revenue }) => revenue)));
  put("mostPay", Math.max(...shifts.map(({ photoSalary }) => photoSalary)));
  for (const [level, column] of LEVEL_COLUMNS) {
    const own = shifts.filter((shift) => levelOfCode(shift.level) === level);
    cells[column] = tidyDecimal(sumOf(own, (shift) => shift.exits));
  }
  const isClosed = date !== todayDate && shifts.every(({ dayStatus }) => dayStatus === "closed");
  return dayOfCells(cells, { date, isClosed, timeCoverage });
}

function daysIn(sheet: MonthSheet, scope: Scope): Day[] {
  const byDate = new Map<string, AnalysisShift[]>();
  for (const shift of shiftsIn(sheet, scope)) byDate.set(shift.date, [...(byDate.get(shift.date) ?? []), shift]);
  return [...byDate]
    .sort(([one], [other]) => one.localeCompare(other))
    .map(([date, shifts]) => dayOfShifts(date, shifts, sheet.todayDate));
}

export interface Selection {
  days: Day[];
  /** Outside the filter; neither idle nor unknown. */
  excluded: ReadonlySet<string>;
}

export function selectDays(sheet: MonthSheet, { mode, scope }: DaysFilter): Selection {
  const candidates = scope ? daysIn(sheet, scope) : sheet.days;
  // Before the first day has ended, none is above the average or below it.
  const mean = averageDay(candidates, sheet.todayDate, ({ takings }) => takings) ?? Number.NaN;
  const inCalendar = CALENDAR_MODES[mode] ?? (() => true);
  const days = candidates.filter((day) => {
    if (mode === "active") return day.exits > 0;
    if (mode === "hi") return day.takings > 0 && day.takings >= mean;
    if (mode === "lo") return day.takings > 0 && day.takings < mean;
    return inCalendar(day.date);
  });
  const kept = new Set(days.map(({ date }) => date));
  const dropped = sheet.days.map(({ date }) => date).filter((date) => !kept.has(date));
  return { days, excluded: new Set([...dropped, ...datesOfMonth(sheet.month).filter((date) => !inCalendar(date))]) };
}
