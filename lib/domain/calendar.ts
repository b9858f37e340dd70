import { twoDigits } from "../text";
import { addDaysIso, cityDateIso } from "./dates";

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
  return (new Date(`${iso}T00:00:00Z`).getUTCDay() + 6) % 7;
}

export function mondayOf(iso: string): string {
  return addDaysIso(iso, -weekdayIndex(iso));
}

export function isMonthIso(text: string): boolean {
  return /^\d{4}-(0[1-9]|1[0-2])$/.test(text);
}

/** The calendar month of a city, never the device's. */
export function cityMonthIso(zone?: string, moment?: Date): string {
  return cityDateIso(zone, moment).slice(0, 7);
}

/** Steps a month "YYYY-MM"; what is no month stays as it is. */
export function addMonthsIso(month: string, months: number): string {
  if (!isMonthIso(month)) return month;
  const moment = new Date(`${month}-01T00:00:00Z`);
  moment.setUTCMonth(moment.getUTCMonth() + months);
  return moment.toISOString().slice(0, 7);
}

/** Both days belong to it. */
export interface Period {
  from: string;
  to: string;
}

/** An end that passes the other one takes it along. */
export function withPeriodEnd<Range extends Period>(range: Range, end: "from" | "to", date: string): Range {
  const next = { ...range, [end]: date };
  return next.from && next.to && next.from > next.to ? { ...next, from: date, to: date } : next;
}

/** Salaries are paid by decades of a month "YYYY-MM": "1", "2" and the rest of it. "month" is all three. */
export function payrollRange(month: string, decade: string): Period {
  if (decade === "1") return { from: `${month}-01`, to: `${month}-10` };
  if (decade === "2") return { from: `${month}-11`, to: `${month}-20` };
  const nextMonth = addMonthsIso(month, 1);
  return { from: decade === "month" ? `${month}-01` : `${month}-21`, to: addDaysIso(`${nextMonth}-01`, -1) };
}

/** The one of these decades in which a date lies. */
export function decadeOf(date: string): string {
  return String(Math.min(3, Math.ceil(Number(date.slice(8, 10)) / 10)));
}

const MONTHS = [
  "Январь",
  "Февраль",
  "Март",
  "Апрель",
  "Май",
  "Июнь",
  "Июль",
  "Август",
  "Сентябрь",
  "Октябрь",
  "Ноябрь",
  "Декабрь",
] as const;

export const WEEKDAYS_SHORT = ["Пн", "Вт", "Ср", "Чт", "Пт", "Сб", "Вс"] as const;

/** «Июнь 2026» for "2026-06"; what is no month stays as it is. */
export function monthLabelRu(month: string): string {
  const [, year, number] = /^(\d{4})-(\d{2})$/.exec(month) ?? [];
  const name = MONTHS[Number(number) - 1];
  return name ? `${name} ${year}` : month;
}

/** Every date of a month "YYYY-MM". */
export function datesOfMonth(month: string): string[] {
  const { from, to } = payrollRange(month, "month");
  return Array.from({ length: Number(to.slice(8)) }, (_, index) => from.slice(0, 8) + twoDigits(index + 1));
}

/** The date of a new record while `month` is on screen: the running day, or the last one of the month that has just ended. */
export function offeredDate(month: string, today: string): string {
  const isJustOver = month === addMonthsIso(today.slice(0, 7), -1);
  return isJustOver ? payrollRange(month, "month").to : today;
}

/** «16 июля». */
export function dayAndMonth(date: string): string {
  return `${Number(date.slice(8, 10))} ${MONTHS_GENITIVE[Number(date.slice(5, 7)) - 1]}`;
}

/** «16 июля, чт». */
export function dayWithWeekday(date: string): string {
  return `${dayAndMonth(date)}, ${WEEKDAYS_SHORT[weekdayIndex(date)]?.toLowerCase()}`;
}
