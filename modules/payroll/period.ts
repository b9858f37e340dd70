/*
 * Works with a payroll period, held as a month plus one of its three decades or the whole of it.
 * `payrollRange` turns that pair into dates, and the step back, the texts and the payout period
 * are all derived from them.
 */
import { decadeOf, monthLabelRu, type Period, payrollRange } from "../../lib/domain/calendar";
import { addDaysIso, formatShortDate } from "../../lib/domain/dates";

export interface PayPeriod {
  /**
   * In the form "2024-06", the first seven characters of an ISO date.
   */
  month: string;
  /** "1", "2", "3" or "month". */
  decade: string;
}

export const DECADES = [
  { value: "1", label: "1–10" },
  { value: "2", label: "11–20" },
  { value: "3", label: "21–конец" },
  { value: "month", label: "Месяц" },
] as const;

/** The decade or month before it. */
export function periodBefore({ month, decade }: PayPeriod): PayPeriod {
  // The day before the start always lies in the previous period. For decade "1" of 2024-03 it is
  // 2024-02-29, which gives month 2024-02 and decade "3"; for the whole month the same day gives
  // 2024-02 and "month" is kept.
  const last = addDaysIso(payrollRange(month, decade).from, -1);
  return { month: last.slice(0, 7), decade: decade === "month" ? decade : decadeOf(last) };
}

export function isSamePeriod(one: PayPeriod, other: PayPeriod): boolean {
  return one.month === other.month && one.decade === other.decade;
}

/** «11 июн. — 20 июн.» */
export function rangeText({ from, to }: Period): string {
  return `${formatShortDate(from)} — ${formatShortDate(to)}`;
}

export function datesText({ month, decade }: PayPeriod): string {
  return rangeText(payrollRange(month, decade));
}

/** «11–20 · 11 июн. — 20 июн.» */
export function decadeText(period: PayPeriod): string {
  return `${DECADES.find(({ value }) => value === period.decade)?.label} · ${datesText(period)}`;
}

export function payrollPeriodLabel(period: PayPeriod): string {
  return period.decade === "month" ? monthLabelRu(period.month) : decadeText(period);
}

/**
 * The two shapes are told apart by their keys: a whole month goes out as `{ month }`, a decade as
 * `{ from, to }`.
 */
export function payrollPayoutPeriod({ month, decade }: PayPeriod): Period | { month: string } {
  return decade === "month" ? { month } : payrollRange(month, decade);
}
