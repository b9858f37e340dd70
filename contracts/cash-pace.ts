// The takings so far against what is usual by this minute. Money is in minor units.

export type PaceMode = "weekday" | "all";
export type PacePeriod = "month" | "30" | "60" | "90";

/** Null without a target. */
export interface TargetProgress {
  targetExpectedNowMinor: number | null;
  targetNeededNowMinor: number | null;
  targetRemainingMinor: number | null;
  /** Null also once the usual hours of collecting are over. */
  targetRequiredPerHourMinor: number | null;
}

export interface CashPaceCity extends TargetProgress {
  city: string;
  title: string;
  currencyCode: string;
  /** The city's own "HH:MM". */
  asOfTime: string;
  /** Null without a history. */
  expectedMinor: number | null;
  actualMinor: number;
  historicalFinalMinor: number | null;
  targetAllocatedMinor: number | null;
  late: boolean;
  sampleDays: number;
  included: boolean;
  sufficient: boolean;
}

/** GET /api/dashboard/cash-pace?mode&period: each of the caller's cities in its own currency. */
export interface CashPaceReply {
  ok: true;
  date: string;
  mode: PaceMode;
  period: PacePeriod;
  currencyCode: string;
  sampleTarget: number;
  minimumSamples: number;
  mixedCurrency: false;
  targetAvailable: boolean;
  canSetTarget: boolean;
  /** The whole network's. `total.targetMinor` is the part of it that falls on the listed cities. */
  sharedTargetMinor: number | null;
  /** Of the cities that count in the first one's currency. */
  total: TargetProgress & {
    currencyCode: string;
    expectedMinor: number | null;
    /** Of the cities that have a history. */
    comparableActualMinor: number | null;
    actualAllMinor: number;
    targetMinor: number | null;
    lateCities: number;
    eligibleCities: number;
    totalCities: number;
  };
  cities: CashPaceCity[];
}

/** One choice for Home and the analysis. */
export interface CashPacePrefs {
  mode: PaceMode;
  period: PacePeriod;
  /** Whole units, or empty. It mirrors the server's and is never stored. */
  target: string;
}

declare module "./state" {
  interface AppState {
    _cashPacePrefs?: CashPacePrefs;
    /** The storage key that they were read for. */
    _cashPacePrefsKey?: string;
  }
}
