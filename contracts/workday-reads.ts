/** Where one of the workday's optional reads stands. A denial leaves the empty key. */
export interface ReadMeta {
  /** Whose data this is: "<city>|<date>" or "<city>|<month>". */
  key: string;
  loading: boolean;
  /** In Russian, for the person. */
  error?: string;
  /** Milliseconds of the last success and of the running read's start; 0 or absent for none. */
  loadedAt?: number;
  startedAt?: number;
}

export interface EmployeeRating {
  score?: unknown;
  grade?: unknown;
  gradeLabel?: unknown;
  confidenceLabel?: unknown;
}

declare module "./state" {
  interface AppState {
    /** The duels of the open day and city as they came: the banner reads them. */
    workdayDuels: Record<string, unknown>[];
    workdayCityDuels: Record<string, unknown>[];
    workdayCityDuelData?: ReadMeta;

    workdayEmployeeRatingMeta?: ReadMeta & { ruleVersion?: unknown };
    /** By employee id. */
    workdayEmployeeRatings: Record<string, EmployeeRating>;
  }
}
