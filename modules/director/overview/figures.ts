/** What the overview derives from a month. It adds nothing to the server's sums. */
import type {
  DirectorDay,
  DirectorFigures,
  DirectorMonth,
  DirectorPartner,
  SettlementEntry,
} from "../../../contracts/director";
import type { Period } from "../../../lib/domain/calendar";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { paceOf, sameDaysOf } from "../../../lib/domain/verdicts";

/** A month as the overview shows it. */
export interface ShownMonth {
  summary: DirectorMonth;
  /** The month before, once it is read. */
  previous: DirectorMonth | undefined;
  /** The running business date of the current city. */
  today: string;
}

export interface ComparedMonth extends ShownMonth {
  /** The «± прошлый месяц» switch. The hero compares without it. */
  compares: boolean;
}

const UNSETTLED: SettlementEntry = {
  accrued: 0,
  carryover: 0,
  available: 0,
  paid: 0,
  balance: 0,
  paidLater: 0,
  paidEver: 0,
};

export function dayOfMonth(date: string): number {
  return Number(date.slice(8, 10));
}

/** The running month is drawn up to today, any other as a whole. */
export function cutDay({ summary, today }: ShownMonth): number {
  return today.startsWith(summary.month) ? dayOfMonth(today) : 31;
}

export function daysUpTo(days: readonly DirectorDay[], cut: number): DirectorDay[] {
  return days.filter(({ date }) => dayOfMonth(date) <= cut);
}

export function sumIn<Day extends Pick<DirectorDay, "date">>(
  days: readonly Day[],
  { from, to }: Period,
  amountOf: (day: Day) => number,
): number {
  return sumOf(days, (day) => (from <= day.date && day.date <= to ? amountOf(day) : 0));
}

/** The finished days against the same ones of the month before. */
export function changeOf({ summary, previous, today }: ShownMonth, amountOf: (day: DirectorDay) => number) {
  const days = [...summary.days, ...(previous?.days ?? [])];
  return paceOf([sameDaysOf(summary.month, today, (period) => sumIn(days, period, amountOf))]);
}

export function paceIn(shown: ShownMonth, field: keyof DirectorFigures): number | null {
  return changeOf(shown, (day) => day[field] ?? 0);
}

export function settlementOf(summary: DirectorMonth | undefined, key: string): SettlementEntry {
  return summary?.settlement[key] ?? UNSETTLED;
}

export function partnerName({ label, key }: DirectorPartner): string {
  return label || key;
}

/** «33,3%» */
export function partnerShare({ pct }: DirectorPartner): string {
  return `${formatNumber(Math.round(pct * 1000) / 10)}%`;
}

/** Neither takings, nor a transfer, nor a director's expense. */
export function isEmptyDay({ oborot, transfer, dirExpense }: DirectorDay): boolean {
  return oborot === 0 && transfer === 0 && dirExpense === 0;
}
