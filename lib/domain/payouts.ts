import type { PaidStatus, PayrollRow } from "../../contracts/payroll";
import { formatDaysOfMonth } from "./dates";

/** A row of the payroll, or what a payslip knows of its month. */
type PaidRow = Pick<PayrollRow, "payout" | "paid"> &
  Partial<Pick<PayrollRow, "paidOverlapping" | "surplusBeside" | "openPaid">>;

const paidOf = ({ paid, paidOverlapping = 0 }: PaidRow) => paid + paidOverlapping;

/** What is still owed for the row's own period. Below zero if too much was paid. */
const balanceOf = (row: PaidRow) => row.payout + (row.openPaid ?? 0) - paidOf(row);

/** What is left once other periods' overpayments are taken off. Rounded: pay is in whole units, a payout may have kopecks. */
export function leftToPay(row: PaidRow): number {
  return Math.max(0, Math.round(balanceOf(row) - (row.surplusBeside ?? 0)));
}

/** Anna is owed 3 000 ₽ for July and got 500 ₽ too much for June: 500. */
export function takenOff(row: PaidRow): number {
  return Math.max(0, Math.round(balanceOf(row))) - leftToPay(row);
}

/** A lost duel can make the pay itself negative. That is a debt: nothing was overpaid. */
export function overpaidOf(row: PaidRow): number {
  return Math.max(0, Math.round(Math.min(paidOf(row), -balanceOf(row))));
}

/** A period whose pay is all made up for by another one's overpayment counts as paid, though it has no payout of its own. */
export function paidStatusOf(paid: number, takenOff: number, left: number): PaidStatus {
  if (left > 0) return paid > 0 ? "partial" : "unpaid";
  return paid + takenOff > 0 ? "paid" : "unpaid";
}

/** The period's days whose pay is in no sum yet. */
export function leftOutText(openDates: readonly string[]): string {
  const days = formatDaysOfMonth(openDates);
  return openDates.length === 1 ? `Без незакрытого дня: ${days}` : `Без незакрытых дней: ${days}`;
}
