/** What the overview derives from a month. It adds nothing to the server's sums. */
import type {
  DirectorDay,
  DirectorFigures,
  DirectorMonth,
  DirectorPartner,
  SettlementEntry,
} from "../../../contracts/director";
import { formatNumber, sumOf } from "../../../lib/domain/money";

/** A month as the overview shows it. */
export interface ShownMonth {
  summary: DirectorMonth;
  /** The month before, once it is read. */
  previous: DirectorMonth | undefined;
  /** The calendar date of the current city. */
  today: string;
}

export interface ComparedMonth extends ShownMonth {
  /** The «± прошлый месяц» switch. The hero compares without it. */
  compares: boolean;
}

const UNSETTLED: SettlementEntry = { accrued: 0, carryover: 0, available: 0, paid: 0, balance: 0 };

export function dayOfMonth(date: string): number {
  return Number(date.slice(8, 10));
}

/** The running month is compared up to today, any other as a whole. */
export function cutDay({ summary, today }: ShownMonth): number {
  return today.startsWith(summary.month) ? dayOfMonth(today) : 31;
}

export function daysUpTo(days: readonly DirectorDay[], cut: number): DirectorDay[] {
  return days.filter(({ date }) => dayOfMonth(date) <= cut);
}

function dirbCumTo(days: readonly DirectorDay[], field: keyof DirectorFigures, cut: number): number {
  return sumOf(daysUpTo(days, cut), (day) => day[field] ?? 0);
}

export function dirbPacePct(current: number, previous: number | undefined): number | null {
  return previous ? Math.round(((current - previous) / Math.abs(previous)) * 100) || 0 : null;
}

/** Against the previous month at the same date. */
export function paceOf(shown: ShownMonth, field: keyof DirectorFigures): number | null {
  const cut = cutDay(shown);
  return dirbPacePct(dirbCumTo(shown.summary.days, field, cut), dirbCumTo(shown.previous?.days ?? [], field, cut));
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
