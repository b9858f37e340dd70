import type { PaidStatus, PayrollRow } from "../../contracts/payroll";

/** A row of the payroll, or what a payslip knows of its month. */
type PaidRow = Pick<PayrollRow, "payout" | "paid"> &
  Partial<Pick<PayrollRow, "paidOverlapping" | "surplusBeside" | "openPay">>;

const paidOf = ({ paid, paidOverlapping = 0 }: PaidRow) => paid + paidOverlapping;

/** Pay is in whole units, but a payout may have hundredths: nobody is asked for those. */
export function leftToPay(row: PaidRow): number {
  return Math.max(0, Math.round(row.payout - paidOf(row) - (row.surplusBeside ?? 0)));
}

/** What other periods got too much and this one is therefore not owed. */
export function takenOff(row: PaidRow): number {
  return Math.max(0, Math.round(row.payout - paidOf(row))) - leftToPay(row);
}

/** A lost duel can make the pay itself negative. That is a debt: nothing was overpaid. */
export function overpaidOf(row: PaidRow): number {
  const surplus = paidOf(row) - row.payout - (row.openPay ?? 0);
  return Math.max(0, Math.round(Math.min(paidOf(row), surplus)));
}

/** What was paid too much for other periods is settled, too: nobody waits for it. */
export function paidStatusOf(settled: number, left: number): PaidStatus {
  if (settled <= 0) return "unpaid";
  return left > 0 ? "partial" : "paid";
}
