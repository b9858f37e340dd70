import { datesOfMonth, weekdayIndex } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import type { Day, MonthSheet } from "../month/sheet";
import type { MonthStats } from "../month/stats";

/** Whole per cent; null where there is nothing to compare with. */
export function changeIn(from: number, to: number): number | null {
  return from > 0 ? Math.round(((to - from) / from) * 100) : null;
}

/** The takings from the first of the month to each of its days, up to `last`. */
export function cumulative({ month, days }: Pick<MonthSheet, "month" | "days">, last = 31): number[] {
  const byDate = new Map(days.map((day) => [day.date, day.takings]));
  let sum = 0;
  return datesOfMonth(month)
    .slice(0, last)
    .map((date) => {
      sum += byDate.get(date) ?? 0;
      return sum;
    });
}

/** The running month ends today, any other with its last day. */
export function lastDayOf({ month, todayDate }: Pick<MonthSheet, "month" | "todayDate">): number {
  return todayDate.startsWith(month) ? Number(todayDate.slice(8)) : datesOfMonth(month).length;
}

export interface Pace {
  change: number | null;
  /** Against the month before, or against the recent days where that month is not known. */
  isToMonth: boolean;
}

export function paceOf(sheet: MonthSheet, stats: MonthStats, previous: MonthSheet | undefined): Pace {
  const last = lastDayOf(sheet);
  const isRunning = sheet.todayDate.startsWith(sheet.month);
  const before = previous ? (cumulative(previous, isRunning ? last : undefined).at(-1) ?? 0) : 0;
  const change = changeIn(before, cumulative(sheet, last).at(-1) ?? 0);
  return change === null ? { change: stats.trend, isToMonth: false } : { change, isToMonth: true };
}

/** So many worked days make a weekday's own average. */
const KNOWN_WEEKDAY = 2;

/**
 * What the running month is likely to end with; null for any other. A weekday's takings are divided by all its days that
 * have passed, so one on which the city often idles weighs less.
 */
export function forecastOf(
  { month, todayDate }: MonthSheet,
  { takings, worked, activeDays, mean }: MonthStats,
): number | null {
  if (!todayDate.startsWith(month) || mean <= 0) return null;
  const dates = datesOfMonth(month);
  const [passed, ahead] = [dates.filter((date) => date <= todayDate), dates.filter((date) => date > todayDate)];
  const usual = mean * Math.min(1, activeDays / passed.length);
  const expected = (date: string) => {
    const isSame = (other: string) => weekdayIndex(other) === weekdayIndex(date);
    const own = worked.filter((day) => isSame(day.date));
    return own.length >= KNOWN_WEEKDAY ? sumOf(own, (day) => day.takings) / passed.filter(isSame).length : usual;
  };
  return Math.round(takings + sumOf(ahead, expected));
}

export function medianOf(days: readonly Day[]): number {
  const sorted = days.map(({ takings }) => takings).sort((one, other) => one - other);
  const middle = sorted.slice((sorted.length - 1) >> 1, (sorted.length >> 1) + 1);
  return Math.round(sumOf(middle, (amount) => amount) / Math.max(1, middle.length));
}

const TOP_DAYS = 5;

/** What the month would have brought more, had every day been like the mean of the five best. */
export function potentialOf(worked: readonly Day[]): { more: number; top: number } {
  const best = worked.map(({ takings }) => takings).sort((one, other) => other - one);
  const top = sumOf(best.slice(0, TOP_DAYS), (amount) => amount) / Math.min(TOP_DAYS, best.length || 1);
  return { more: Math.round(sumOf(worked, ({ takings }) => Math.max(0, top - takings))), top: Math.round(top) };
}
