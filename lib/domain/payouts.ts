import type { PaidStatus, PayrollRow } from "../../contracts/payroll";

/** A row of the payroll, or what a payslip knows of its month. */
type PaidRow = Pick<PayrollRow, "payout" | "paid"> &
  Partial<Pick<PayrollRow, "paidOverlapping" | "surplusBeside" | "openPaid">>;

const paidOf = ({ paid, paidOverlapping = 0 }: PaidRow) => paid + paidOverlapping;

/** Below zero where the row got too much. */
const balanceOf = (row: PaidRow) => row.payout + (row.openPaid ?? 0) - paidOf(row);

/** Pay is in whole units, but a payout may have hundredths: nobody is asked for those. */
export function leftToPay(row: PaidRow): number {
  return Math.max(0, Math.round(balanceOf(row) - (row.surplusBeside ?? 0)));
}

/** What other periods got too much and this one is therefore not owed. */
export function takenOff(row: PaidRow): number {
  return Math.max(0, Math.round(balanceOf(row))) - leftToPay(row);
}

/** A lost duel can make the pay itself negative. That is a debt: nothing was overpaid. */
export function overpaidOf(row: PaidRow): number {
  return Math.max(0, Math.round(Math.min(paidOf(row), -balanceOf(row))));
}

/** What other periods got too much is no payout of this one, but nobody waits for it. */
export function paidStatusOf(paid: number, takenOff: number, left: number): PaidStatus {
  if (left > 0) return paid > 0 ? "partial" : "unpaid";
  return paid + takenOff > 0 ? "paid" : "unpaid";
}
