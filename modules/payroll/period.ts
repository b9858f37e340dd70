import { monthLabelRu, type Period, payrollRange } from "../../lib/domain/calendar";
import { formatShortDate } from "../../lib/domain/dates";

export interface PayPeriod {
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

export function currentDecade(date: string): string {
  return String(Math.min(3, Math.ceil(Number(date.slice(8)) / 10)));
}

/** «11–20 · 11 июн. — 20 июн.» */
export function decadeText({ month, decade }: PayPeriod): string {
  const { from, to } = payrollRange(month, decade);
  const label = DECADES.find(({ value }) => value === decade)?.label;
  return `${label} · ${formatShortDate(from)} — ${formatShortDate(to)}`;
}

export function payrollPeriodLabel(period: PayPeriod): string {
  return period.decade === "month" ? monthLabelRu(period.month) : decadeText(period);
}

export function payrollPayoutPeriod({ month, decade }: PayPeriod): Period | { month: string } {
  return decade === "month" ? { month } : payrollRange(month, decade);
}
