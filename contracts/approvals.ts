import type { ExpenseKind } from "./expenses";

export interface ApprovalFile {
  id: string;
  name: string;
  /** Any other file is a PDF. */
  isImage: boolean;
}

export interface ApprovalQueueItem {
  id: string;
  city: string;
  kind: ExpenseKind;
  /** Whole units of the city's currency; a refund is negative. */
  amount: number;
  currencyCode: string;
  date: string;
  comment: string;
  category: string;
  files: ApprovalFile[];
}

/** GET /api/expenses/pending-all: what waits in all of the caller's cities. */
export interface ApprovalQueueReply {
  ok: true;
  items: ApprovalQueueItem[];
}

/** Times are UTC, "YYYY-MM-DD HH:MM:SS"; empty where nobody noted them. */
export interface ApprovedExpenseItem extends ApprovalQueueItem {
  cityTitle: string;
  timezone: string;
  createdBy: string;
  createdAt: string;
  approvedBy: string;
  approvedAt: string;
}

/** GET /api/expenses/approved-all: newest first, page by page. */
export interface ApprovedExpensesReply {
  ok: true;
  items: ApprovedExpenseItem[];
  hasMore: boolean;
  nextCursor: string | null;
}

export type PenaltyStatus = "all" | "active" | "cancelled";

export interface UnclosedPenaltyCase {
  id: string;
  city: string;
  cityTitle: string;
  /** The working day that was not closed in time. */
  sourceDate: string;
  /** The day whose transfer carries the penalty. */
  effectiveDate: string;
  /** Whole units of `currency`, whatever the name says. */
  amountRub: number;
  currency: string;
  stageCount: number;
  reason: string;
  createdAt: string;
  lastAccruedAt: string;
  cancelled: boolean;
  canCancel: boolean;
  /** These four are empty until it is cancelled. */
  cancelledAt: string;
  cancelledBy: string;
  reversalDate: string;
  cancelReason: string;
}

export interface PenaltySums {
  currency: string;
  accruedAmountMinor: number;
  activeAmountMinor: number;
  cancelledAmountMinor: number;
}

export interface UnclosedPenaltySummary {
  caseCount: number;
  activeCaseCount: number;
  cancelledCaseCount: number;
  currencies: PenaltySums[];
}

export interface UnclosedPenaltyConfig {
  enabled: boolean;
  amountRub: number;
  incrementRub: number;
  maxRub: number;
  /** "HH:MM" by each city's clock. */
  time: string;
}

/** GET /api/system/unclosed-penalties. */
export interface UnclosedPenaltyJournal {
  ok: true;
  ledger: UnclosedPenaltyCase[];
  config: UnclosedPenaltyConfig;
  /** Over the chosen city and period, whatever the status and the page. */
  summary: UnclosedPenaltySummary;
  overallSummary: UnclosedPenaltySummary;
  page: { limit: number; offset: number; total: number; hasMore: boolean };
  cities: { code: string; title: string }[];
}
