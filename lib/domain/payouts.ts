import type { PaidStatus } from "../../contracts/payroll";

export function paidStatusOf(due: number, paid: number): PaidStatus {
  if (paid <= 0) return "unpaid";
  return paid >= due ? "paid" : "partial";
}
