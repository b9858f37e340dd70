import type { SalaryRates } from "./salary";

export type PlanTone = "low" | "mid" | "done";

export interface PlanProgress {
  /** Whole, and above 100 for a plan that was beaten. */
  pct: number;
  width: number;
  tone: PlanTone;
  plan: number;
}

export interface TierInfo {
  cls: string;
  /** How far the takings are into the tier's band, 0 to 1. */
  i: number;
  rgb: readonly [red: number, green: number, blue: number];
}

/** "preview": the read is confirmed, but the rows have changed since the server counted the day's finance. */
export type DayReadState = "" | "pending" | "preview" | "error";
export type ChecksReadState = "" | "pending" | "stale" | "error";

/** What the tiles above the cards show. Money is in whole units; a missing amount is shown as a dash. */
export interface WorkdayStripData {
  readState: DayReadState;
  /** The figures on this device may be shown while the read is pending or has failed. */
  readPreview: boolean;
  financeState: "" | "pending" | "error";
  checksState: ChecksReadState;
  checksPreview: boolean;
  /** The money comes from the server's confirmed finance. */
  canonicalFinance: boolean;

  /** Takings and add-on sales together. */
  rev: number;
  addonGross?: number;
  addonSalary?: number;
  addonCompany?: number;
  planDay: string | number;
  dayPct: number;
  dayTone: PlanTone;
  exits: number;
  emptyCount: number;
  hoursSum: number;
  chkCount: number;
  chkTotal: number;
  avg: number;
  top?: { rev: number; name: string };

  net: number;
  netKnown: boolean;
  salary: number;
  trainee: number;
  salaryKnown: boolean;
  referral: number;
  adminShare?: number;
  /** Ready captions such as «30% чистой»; empty when there is none. */
  adminPct: string;
  regionalShare?: number;
  regionalPct: string;
  regionalDirectorEnabled: boolean;
  regionalDirectorShare?: number;
  regionalDirectorPct: string;
  transfer?: number;
  /** For days that were not closed in time; part of the transfer. */
  penalty?: number;
}

/** Either flag says that something changed behind the operator's back, so a field in use is left quite alone. */
export interface BoardPaintOptions {
  summaryOnly?: boolean;
  checksOnly?: boolean;
  /** A live read brought it, not the operator. */
  isNews?: boolean;
}

export type WorkdaySaveStatus =
  | "loading"
  | "read-error"
  | "read-loaded"
  | "saving"
  | "pending"
  | "error"
  | "stale"
  | "draft-saved"
  | "saved"
  | "loaded"
  | "saved-copy"
  | "reloaded"
  | "server-newer";

declare module "./state" {
  interface AppState {
    /** Absent until the city's rates are read; the built-in rates serve meanwhile. */
    salaryRates?: SalaryRates;
    salaryRatesCity?: string;
    /** Those by which the server counted the shown day when it was last read. */
    dayRates?: SalaryRates;

    /** "rev" or "time"; anything else keeps the order in which the shifts were added. */
    _betaSort: string;
    /** "all", "active" or "closed". */
    _betaShiftFilter: string;
    _betaClosedCollapsed: boolean;
    /** Ids of the rows whose details are unfolded. A folded card has no details in the page. */
    _betaOpen: Set<string>;
    _betaChecksOpen: boolean;
    /** Emptying it makes the next paint draw the day's check feed anew. */
    _betaChecksFeedSig?: string;
    /** Set for one paint: the id of a check that the feed has to reach, however far down it stands. */
    _checkSought?: string;
    _betaStripData?: WorkdayStripData;
  }
}
