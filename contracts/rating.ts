import type { RosterEmployee } from "./team";

export type RatingRole = "photographer" | "city_leader";

/** Of the people hired at least that many days ago, those who still work. */
export interface RetentionCohort {
  mature: number;
  retained: number;
  score: number;
}

export interface ComponentDetails {
  metricLabel?: string;
  photographicQualityAvailable?: boolean;
  /** By days: "30", "60", "90". */
  cohorts?: Record<string, RetentionCohort>;
  closedDays?: number;
  elo?: number;
  wins?: number;
}

export interface RatingComponent {
  score: number | null;
  /** Per cent. */
  weight: number;
  /** False: too little data, and it counts as neutral. */
  available: boolean;
  details: ComponentDetails;
}

export interface RatingRecommendation {
  component: string;
  label: string;
  currentScore: number;
  targetScore: number;
  potentialPoints: number;
  action: string;
}

export interface EmployeeRatingV2 {
  employeeId: string;
  city: string;
  /** Only for those who are `eligible`. */
  rank?: number;
  eligible: boolean;
  /** "current_city_leader": rated by the city's figures, whoever led it then. */
  basis?: string;
  grade: string;
  gradeLabel: string;
  score: number | null;
  confidence: number;
  confidenceLabel: string;
  /** A photographer's closed shifts, a leader's closed days. */
  exits: number;
  components: Record<string, RatingComponent>;
  recommendations: RatingRecommendation[];
}

export interface LeaderCard extends Pick<EmployeeRatingV2, "employeeId" | "score" | "grade" | "gradeLabel"> {
  name: string;
  cityTitle: string;
}

export interface RatingSnapshot {
  score: number;
  snapshot_date: string;
  period_from: string;
  period_to: string;
  role_key: string;
  basisLabel: string;
}

/** GET `/api/ratings/employees`. Somebody without a closed shift has no row. */
export interface CityRatings {
  ruleVersion: string;
  minimums: RatingMinimums;
  rows: EmployeeRatingV2[];
  leaders: LeaderCard[];
}

/** GET `/api/ratings/employees/<id>` and `/api/my/rating`. */
export interface PersonRating {
  ruleVersion: string;
  photographer?: EmployeeRatingV2;
  leader?: EmployeeRatingV2;
  /** Newest first. */
  history: RatingSnapshot[];
}

export interface RatingMinimums {
  /** Closed shifts before a person takes a place. */
  publicShifts: number;
  reliableShifts: number;
  planCoveragePct: number;
}

export interface RatingFormula {
  version: string;
  /** Whole per cent by component; each group adds up to 100. */
  photographer: Record<string, number>;
  leader: Record<string, number>;
  minimums: RatingMinimums;
  eloHalfLifeDays: number;
}

export interface QualityItem {
  name: string;
  city: string;
  issues: string[];
}

/** GET `/api/analytics/employee/<id>`: closed days, in whole units. */
export interface EmployeeMonthAnalytics {
  city: string;
  from: string;
  profile: Pick<RosterEmployee, "full_name" | "status" | "level_code">;
  totals: Record<"revenue" | "payout" | "exits" | "hours" | "salary" | "trainee" | "bonus", number>;
  efficiency: { perExit: number };
  rubPerHour: { value: number | null; cityAvg: number | null; months: { month: string; value: number | null }[] };
  activeDays: number;
  series: { period: string; revenue: number; exits: number }[];
  lastActiveMonth?: string;
}

export interface EmployeeBonusProposal {
  id: string;
  /** "pending", "approved" or "rejected". */
  status: string;
  amount: number;
  reason: string;
  proposedBy: string;
  proposedByName: string;
  decidedByName: string;
  toPayroll: boolean;
}

/** An item of GET `/api/employee-bonuses/waiting`: what the caller may decide, in all their cities. */
export interface WaitingBonus extends EmployeeBonusProposal {
  city: string;
  employeeId: string;
  employeeName: string;
}

export interface EmployeeBonuses {
  /** Newest first. */
  items: EmployeeBonusProposal[];
  approvedTotal: number;
  pendingTotal: number;
}

declare global {
  interface Globals {
    /** From any screen; an id is enough. Without the right to analytics it does nothing. */
    openEmployeeAnalytics(
      employee: Partial<RosterEmployee> | undefined,
      options?: { city?: string; cityTitle?: string; month?: string },
    ): void | Promise<void>;
  }
}
