import { datesOfMonth } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import type { Day, MonthSheet } from "../month/sheet";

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

/** What the city's pace is measured against. */
export function paceText({ month, todayDate }: Pick<MonthSheet, "month" | "todayDate">): string {
  return todayDate.startsWith(month) ? "оборот к тем же дням прошлого месяца" : "оборот к прошлому месяцу";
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
