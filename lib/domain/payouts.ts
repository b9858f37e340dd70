import type { PaidStatus, PayrollRow } from "../../contracts/payroll";

/** A row of the payroll, or what a payslip knows of its month. */
type PaidRow = Pick<PayrollRow, "payout" | "paid"> & Partial<Pick<PayrollRow, "paidOverlapping" | "surplusBeside">>;

/** What is still owed for a row; negative where it got too much. What was paid for a month's decades is paid for the month. */
function balanceOf({ payout, paid, paidOverlapping = 0 }: PaidRow, isMonth: boolean): number {
  return payout - paid - (isMonth ? paidOverlapping : 0);
}

/** Pay is in whole units, but a payout may have hundredths: nobody is asked for those. */
export function leftToPay(row: PaidRow, isMonth: boolean): number {
  return Math.max(0, Math.round(balanceOf(row, isMonth) - (row.surplusBeside ?? 0)));
}

/** What other periods got too much and this one is therefore not owed. */
export function takenOff(row: PaidRow, isMonth: boolean): number {
  return Math.max(0, Math.round(balanceOf(row, isMonth))) - leftToPay(row, isMonth);
}

/** A lost duel can make the pay itself negative. That is a debt: nothing was overpaid. */
export function overpaidOf(row: PaidRow, isMonth: boolean): number {
  const paid = row.paid + (isMonth ? (row.paidOverlapping ?? 0) : 0);
  return Math.max(0, Math.round(Math.min(paid, -balanceOf(row, isMonth))));
}

/** What was paid too much for other periods is settled, too: nobody waits for it. */
export function paidStatusOf(settled: number, left: number): PaidStatus {
  if (settled <= 0) return "unpaid";
  return left > 0 ? "partial" : "paid";
}
