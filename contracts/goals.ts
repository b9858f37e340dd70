/** Takings, and the number of shifts. Both count closed days. */
export type GoalMetric = "sbor" | "exits";

export interface GoalProgress {
  actual: number;
  /** 0 for no plan. */
  target: number;
  /** May pass 100. */
  pct: number;
  hit: boolean;
}

export type GoalPair = Record<GoalMetric, GoalProgress>;

export interface EmployeeGoal extends GoalPair {
  employeeId: string;
  name: string;
}

export interface GoalsOfMonth {
  city: GoalPair;
  employees: EmployeeGoal[];
}

export interface GoalBonusRule {
  id: string;
  scope: "city" | "employee";
  /** Empty for the city. */
  employeeId: string;
  metric: GoalMetric;
  rewardKind: "percent" | "fixed";
  /** A fraction of the takings, or whole units. */
  reward: number;
  enabled: boolean;
  /** Empty for every month. */
  month: string;
}

/** Only a preview until it is awarded. The city's amount is never paid. */
export interface EarnedBonuses {
  employees: { employeeId: string; name: string; bonus: number }[];
  cityBonus: number;
  total: number;
}

export interface AwardStatus {
  /** People. */
  awarded: number;
  total: number;
  /** UTC when it has no zone. */
  awardedAt: string | null;
}
