import type { Reply } from "./reply";
import type { WorkdayRow } from "./workday";

/** Where one of the workday's optional reads stands. A denial leaves the empty key. */
export interface ReadMeta {
  /** Whose data this is: "<city>|<date>", "network|<date>" or "<city>|<month>". */
  key: string;
  loading: boolean;
  /** In Russian, for the person. */
  error?: string;
  /** Milliseconds of the last success and of the running read's start; 0 or absent for none. */
  loadedAt?: number;
  startedAt?: number;
}

/** The arena's own record of a duel; the workday only keeps it. */
export type Duel = Record<string, unknown>;

export interface ArenaPilotMeta extends ReadMeta {
  practice?: Reply;
  practiceError?: string;
  metrics?: Reply;
  metricsError?: string;
}

/** Also holds every other field of the last reply. */
export interface CityDuelsMeta extends ReadMeta {
  eligibleCities?: unknown[];
  captainsByCity?: Record<string, unknown>;
}

export interface ArenaNetworkMeta extends ReadMeta {
  date?: string;
  scope?: "network";
  photo?: Duel[];
  city?: Duel[];
  totals?: unknown;
}

export interface EmployeeRating {
  score?: unknown;
  grade?: unknown;
  gradeLabel?: unknown;
  confidenceLabel?: unknown;
}

declare module "./state" {
  interface AppState {
    workdayArenaPilot?: ArenaPilotMeta;
    workdayArenaNetwork?: ArenaNetworkMeta;
    workdayCityDuelData?: CityDuelsMeta;
    workdayCityDuels: Duel[];
    workdayDuelWorkspace?: ReadMeta & { dayClosed?: boolean };
    workdayDuelRows: WorkdayRow[];
    /** The day's photographer duels, without the cancelled ones. */
    workdayDuels: Duel[];
    workdayCanCrossCity: boolean;
    /** "cities" or "photographers". */
    workdayDuelKind?: string;
    /** "arena", "create", "league" or "history". */
    workdayArenaSection?: string;

    workdayEmployeeRatingMeta?: ReadMeta & { ruleVersion?: unknown };
    /** By employee id. */
    workdayEmployeeRatings: Record<string, EmployeeRating>;
  }
}
