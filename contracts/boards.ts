/** What the shell touches of the boards' state. A board that is built gives its own fields their real types. */

type Records = Record<string, unknown>[];

/** Held for the current city only: a city switch empties all of it. */
export interface CityScopedCaches {
  interviews: Records;
  interviewsLoading: boolean;
  leads: Records;
  leadCounts: Record<string, number>;
  inventory: Records;
  invTotals: Record<string, number>;
  invBetaSearch: string;
  expenses: Records;
  expensesAd: Records;
  shiftSlots: Record<string, unknown>;
}

/** The choices that decide which data a board shows. */
export interface BoardSelection {
  financeKind?: string;
  /** The analysis screen's section, such as "cash-pace" or "hiring". */
  _ajSeg?: string;
  _ajHirPrefs?: { city?: string; [choice: string]: unknown };
  shiftWeekStart?: string;
  invSegment?: string;
  /** The leaderboard. */
  lb?: { city?: string; period?: string };
  dirView?: string;
  leadMode?: string;
  funnelPeriod?: string;
  approvalsView?: string;
  pointsView?: string;
  leadsBeta?: boolean;
  interviewsBeta?: boolean;
}

/** The boards' last reads. */
export interface BoardReads {
  summary?: Record<string, unknown> | null;
  summaryByCity: Record<string, { payload: Record<string, unknown>; at: number; month: string }>;
  /** The summary has begun to read the neighbouring cities ahead. */
  prefetchStarted: boolean;
  analysis?: Record<string, unknown> | null;
  points?: unknown;
  staff?: unknown;
  /** The director's receipts of the month, by city. */
  _dirReceiptsMonth?: Record<string, unknown>;
}

declare module "./state" {
  interface AppState extends CityScopedCaches, BoardSelection, BoardReads {}
}
