/** Everyday spending lowers the day's net and so every share; advertising lowers only the transfer. */
export type ExpenseKind = "expense" | "ad";

/** "none" is an older word for "pending". */
export type ExpenseApproval = "pending" | "none" | "approved" | "rejected";

/**
 * What a person enters. An update sends it whole, with a `reason` when it lowers the amount, and in `before` what the person
 * had on screen of the fields that they have changed.
 */
export interface ExpenseFields {
  /** Whole units; a refund is negative. */
  amount: number;
  date: string;
  comment: string;
  /** Empty without a category. */
  category: string;
  /** Empty unless advertising is tied to a hiring source. */
  hiringSourceCode: string;
  hiringCampaign: string;
}

export interface ExpenseRecord extends ExpenseFields {
  id: string;
  city: string;
  kind: ExpenseKind;
  approval: ExpenseApproval;
  hasReceipt: boolean;
  receiptName: string;
  fileCount: number;
}

/** As a whole list has them: of its kind, and with nothing for an empty comment. */
export type PlainExpense = Omit<ExpenseRecord, "kind" | "comment"> & { comment: string | null };

/** GET /api/expenses?city&kind: the city's whole book of one kind, newest first, rejected records included. */
export interface ExpenseListReply<Item = PlainExpense> {
  ok: true;
  city: string;
  kind: ExpenseKind;
  items: Item[];
  /** The sum of the approved records. */
  total: number;
  pendingTotal: number;
  pendingCount: number;
  pending: number;
  rejectedTotal: number;
}

/** POST /api/expenses, PATCH and DELETE /api/expenses/:id, and a decision. */
export interface ExpenseWriteReply {
  ok: true;
  item: ExpenseRecord;
  affectedCity: string;
  affectedDate: string;
  /** The record before the write. `approval_reset`: it had been decided, and waits again. */
  _prev?: Pick<ExpenseRecord, "date" | "amount" | "approval"> & { approval_reset: boolean };
}

/** POST /api/expenses/approve-all and /api/expenses/approve-all-cities. */
export interface ApproveAllReply {
  ok: true;
  approved: number;
}

/** "Live" is what has not been rejected. */
export interface ExpenseTotals {
  count: number;
  liveCount: number;
  liveSum: number;
  approved: number;
  pendingTotal: number;
  pendingCount: number;
  rejectedTotal: number;
  /** Of the live records. */
  uniqueDays: number;
}

export interface ExpenseAggregates {
  /** The kind's whole book in this city. */
  all: ExpenseTotals;
  period: ExpenseTotals;
  /** The period under the category and pending filters: what the pages walk through. */
  filtered: ExpenseTotals;
  /** Of the period. */
  uncategorized: ExpenseTotals;
  /** `all` by month. */
  months: Record<string, ExpenseTotals>;
  /** `period` by the category's lower-case name; "—" stands for none. */
  categories: Record<string, ExpenseTotals>;
  /** `filtered` by month. */
  filteredGroups: Record<string, ExpenseTotals>;
  categoryLabels: Record<string, string>;
  allCategoryLabels: Record<string, string>;
  pendingDates: string[];
  topCategories: { name: string; sum: number }[];
}

/** Both kinds of the city's whole book. */
export interface ExpenseRail {
  expense: ExpenseTotals;
  ad: ExpenseTotals;
  approved: {
    count: number;
    sum: number;
    min: number | null;
    max: number | null;
    dates: string[];
    topExpenses: ExpenseRecord[];
  };
  /** The approved sum by date. */
  days: Record<string, number>;
  topComments: [comment: string, sum: number][];
}

/** GET /api/expenses with `compact=1`: one page of rows, and every total that the board shows. */
export interface ExpenseAggregateReply extends ExpenseListReply<ExpenseRecord> {
  contract: "expense-aggregate-v1";
  /** Those of the ids in `selected` that still exist. */
  selected: ExpenseRecord[];
  /** `snapshot` names the state of the city's whole book; a page of an older one is refused with 409. */
  page: { limit: number; offset: number; count: number; snapshot: string; hasMore: boolean };
  aggregates: ExpenseAggregates;
  rail: ExpenseRail;
}

/** GET /api/finance/report?city&month */
export interface FinanceReportReply {
  ok: true;
  revenue: number;
  expenseApproved: number;
  adApproved: number;
  /** Null without revenue. */
  spendPct: number | null;
}

/** Tells this page and the other tabs whose figures an expense has changed. */
export interface ExpenseMutationMessage {
  type: "expense-mutated";
  eventId: string;
  sourceId: string;
  scopes: { city: string; month: string }[];
  action: string;
  kind: ExpenseKind;
  /** Empty when it is about several records. */
  id: string;
  at: number;
}
