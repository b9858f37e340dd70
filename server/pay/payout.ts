// What a person has worked and earned. Cabinet, boards and payroll all read these figures.

/** Counted from a day's shifts. Money is in whole units. */
export const WORK_FIGURES = [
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
  "salary",
  /** The commission on add-on sales. */
  "addonSalary",
  "bonus",
  /** The trainer's shares of other people's first days. */
  "trainee",
  "referralBonus",
] as const;

type WorkFigures = Record<(typeof WORK_FIGURES)[number], number>;

export interface PersonFigures extends WorkFigures {
  /** Won and lost in duels. It moves between people and is in no figure of the city. */
  duelAdjustment: number;
  payout: number;
}

/** Somebody without an employee card has only a name; a trainer whom nobody named has neither. */
export interface Person {
  employeeId: string;
  name: string;
}

export function payoutOf(figures: Omit<PersonFigures, "payout">): number {
  const { salary, addonSalary, bonus, trainee, referralBonus, duelAdjustment } = figures;
  return salary + addonSalary + bonus + trainee + referralBonus + duelAdjustment;
}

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
    for (const figure of WORK_FIGURES) {
      total[figure] = figure === "bestCheck" ? Math.max(total[figure], row[figure]) : total[figure] + row[figure];
    }
    total.duelAdjustment += row.duelAdjustment;
  }
  total.payout = payoutOf(total);
  return total;
}
