// What a city owes its people for closed days, and what it has paid them. Money is in whole units of its currency.
import type { PayParts } from "./pay";

export interface PayrollFigures extends PayParts {
  /** Dates with a shift. */
  exits: number;
  revenue: number;
  addonRevenue: number;
  addonInstantPhoto: number;
  addonKeychain: number;
  payout: number;
  /** Only the payouts that were recorded for exactly this period. */
  paid: number;
}

export interface PayrollRow extends PayrollFigures, SurplusBeside {
  /** Empty for the shares of trainers whom nobody named. */
  employee: string;
  /** Paid for the same days under another period: for a month's decades, or what the whole month's payouts pay of a decade. */
  paidOverlapping: number;
}

export interface PaidPeriod {
  from: string;
  to: string;
  /** The title of the city where that is another: the person has moved since. */
  city?: string;
}

/** GET /api/payroll/credits: where a payout counts that is more than its own period still owes. */
export interface PayoutCredits {
  credits: (PaidPeriod & { amount: number })[];
  /** As in the period's row once that is paid. */
  openPaid: number;
  /** What is then left of all that the person ever got too much. */
  overpaid: number;
}

export interface SurplusBeside {
  /** What the person got too much for other periods and is therefore not owed for this one. */
  surplusBeside: number;
  surplusPeriods: PaidPeriod[];
  /** What was paid for closed days that are open again, and whose pay is in no sum until they are closed: no surplus. */
  openPaid: number;
}

export interface PayrollReport {
  rows: PayrollRow[];
  totals: PayrollFigures;
  /** Of the period's days those that count for nothing yet, because they are not closed or were opened again. */
  openDates: string[];
  /** What the decade or month before it still owes, while the period is the running one. */
  earlierLeft: number;
}

export interface PayoutEntry {
  id: string;
  employee: string;
  note: string;
  amount: number;
  /** UTC, "YYYY-MM-DD HH:MM:SS". */
  paidAt: string;
  paidByName: string;
}

export interface PayoutHistory {
  month: string;
  total: number;
  /** Newest first. */
  items: PayoutEntry[];
}

export interface PayslipGross extends Omit<PayParts, "addonSalary"> {
  addonInstantPhotoSalary: number;
  addonKeychainSalary: number;
  total: number;
}

export type PaidStatus = "paid" | "partial" | "unpaid";

export interface PayslipReport extends SurplusBeside {
  employee: string;
  level: string;
  month: string;
  gross: PayslipGross;
  shifts: number;
  exits: number;
  revenue: number;
  addonRevenue: number;
  /** All payouts of the month, whichever of its periods they were for. */
  paid: number;
  paidStatus: PaidStatus;
  breakdown: { date: string; revenue: number; payout: number }[];
  /** On which the person worked, and which count for nothing yet. */
  openDates: string[];
  payouts: PayoutEntry[];
}
