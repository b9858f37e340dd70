// What a person has worked and earned. Cabinet, boards and payroll all read these figures.
import type { PayParts } from "../../contracts/pay";
import { sumOf } from "../../lib/domain/money";
import { everyFieldOf } from "../../lib/every-field";

export const PAY_PARTS = everyFieldOf<PayParts>()([
  "salary",
  "addonSalary",
  "bonus",
  "trainee",
  "referralBonus",
  "duelAdjustment",
]);

/** Money is in whole units. */
export const FIGURES = [
  "shifts",
  /** Dates with a shift. */
  "exits",
  /** Of finished shifts. */
  "minutes",
  /** The takings on their own shifts, without add-on sales. */
  "revenue",
  /** Of the takings, those of the shifts whose minutes are counted. */
  "timedRevenue",
  "plan",
  "checkCount",
  "checkSum",
  /** Of the live checks, those whose amount was never corrected. */
  "cleanChecks",
  "voidedChecks",
  /** Over a period the largest, not a sum. */
  "bestCheck",
  "addonSales",
  /** Of the add-on sales and of their commission, the instant photos' part; the rest is keychains. */
  "instantPhotoSales",
  "instantPhotoSalary",
  ...PAY_PARTS,
] as const;

export interface PersonFigures extends Record<(typeof FIGURES)[number], number> {
  payout: number;
}

/** Somebody without an employee card has only a name; a trainer whom nobody named has neither. */
export interface Person {
  employeeId: string;
  name: string;
}

export function payoutOf(figures: PayParts): number {
  return sumOf(PAY_PARTS, (part) => figures[part]);
}

/** Written out: records made from the list take a read over years three times as long. */
export function noFigures(): PersonFigures {
  return {
    shifts: 0,
    exits: 0,
    minutes: 0,
    revenue: 0,
    timedRevenue: 0,
    plan: 0,
    checkCount: 0,
    checkSum: 0,
    cleanChecks: 0,
    voidedChecks: 0,
    bestCheck: 0,
    addonSales: 0,
    instantPhotoSales: 0,
    instantPhotoSalary: 0,
    salary: 0,
    addonSalary: 0,
    bonus: 0,
    trainee: 0,
    referralBonus: 0,
    duelAdjustment: 0,
    payout: 0,
  };
}

/** The total of one person's days, or of several people. */
export function totalOf(rows: readonly PersonFigures[]): PersonFigures {
  const total = noFigures();
  for (const row of rows) {
    for (const figure of FIGURES) {
      total[figure] = figure === "bestCheck" ? Math.max(total[figure], row[figure]) : total[figure] + row[figure];
    }
  }
  total.payout = payoutOf(total);
  return total;
}
