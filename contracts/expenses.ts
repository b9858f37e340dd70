/** Everyday spending lowers the day's net and so every share; advertising lowers only the transfer. */
export type ExpenseKind = "expense" | "ad";

/** "none" is an older word for "pending". */
export type ExpenseApproval = "pending" | "none" | "approved" | "rejected";

export interface ExpenseRecord {
  id: string;
  city: string;
  kind: ExpenseKind;
  /** Whole units; a refund is negative. */
  amount: number;
  date: string;
  comment: string;
  approval: ExpenseApproval;
  /** Empty without a category. */
  category: string;
  /** Empty unless advertising is tied to a hiring source. */
  hiringSourceCode: string;
  hiringCampaign: string;
  hasReceipt: boolean;
  receiptName: string;
  fileCount: number;
}

/** GET /api/expenses?city&kind: the city's whole book of one kind, newest first, rejected records included. */
export interface ExpenseListReply {
  ok: true;
  city: string;
  kind: ExpenseKind;
  items: ExpenseRecord[];
  /** The sum of the approved records. */
  total: number;
  pendingTotal: number;
  pendingCount: number;
  pending: number;
  rejectedTotal: number;
}
