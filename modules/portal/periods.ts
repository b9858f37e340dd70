/*
 * Turns a chosen month and part into the dates it covers, and writes days and weeks as Russian
 * labels.
 */
import { dayAndMonth, dayWithWeekday, type Period, payrollRange } from "../../lib/domain/calendar";
import { addDaysIso, isIsoDate } from "../../lib/domain/dates";

const ALL_TIME: Period = { from: "2020-01-01", to: "2099-12-31" };

/** `part` is "1", "2", "3", "month" or "all". */
export function portalRange(month: string, part: string): Period {
  // "all" disregards the month.
  return part === "all" ? ALL_TIME : payrollRange(month, part);
}

/** «16 июля, чт». */
export function portalDayLabel(date: string): string {
  // Text that is not an ISO date is shown as it came.
  return isIsoDate(date) ? dayWithWeekday(date) : date;
}

/** «13 июля — 19 июля». */
export function portalWeekLabel(monday: string): string {
  // Both ends are included, hence six days: 13 + 6 = 19.
  return `${dayAndMonth(monday)} — ${dayAndMonth(addDaysIso(monday, 6))}`;
}
