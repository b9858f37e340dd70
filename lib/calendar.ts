/*
 * Finds the Monday of a date's week, counting in UTC so that the device's time zone cannot shift
 * the day.
 */
import { addDaysIso } from "./dates";

export const MONTHS_GENITIVE = [
  "января",
  "февраля",
  "марта",
  "апреля",
  "мая",
  "июня",
  "июля",
  "августа",
  "сентября",
  "октября",
  "ноября",
  "декабря",
] as const;

/** Weeks run from Monday, 0, to Sunday, 6. */
export function weekdayIndex(iso: string): number {
  // getUTCDay counts from Sunday: 0 becomes 6, and Monday's 1 becomes 0.
  return (new Date(`${iso}T00:00:00Z`).getUTCDay() + 6) % 7;
}

export function mondayOf(iso: string): string {
  return addDaysIso(iso, -weekdayIndex(iso));
}
