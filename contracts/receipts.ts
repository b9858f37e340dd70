import type { StillCurrent } from "./globals/shell";
import type { ShipmentReview } from "./summary";

/** A day's transfer to the company, or its payout to the regional manager. */
export type ReceiptKind = "shipment" | "regional";

export interface ReceiptFile {
  id: string;
  name: string;
  isImage: boolean;
  /** The link is kept although the content is gone. */
  missing: boolean;
}

/** The files that prove one payment. */
export interface ReceiptCollection {
  items: ReceiptFile[];
  count: number;
  missing: number;
}

/** One payment of one city's day, as one person sees it. */
export interface ReceiptTarget {
  actor: string;
  city: string;
  date: string;
  kind: ReceiptKind | "director";
}

/** What a screen tells the receipts dialog, and how it hears back. */
export interface FinanceReceiptsRequest {
  city?: string;
  date?: string;
  /** Chooses the address and the title; a shipment by default. */
  kind?: ReceiptTarget["kind"];
  /** With `params`, for a record that is no payment of a day, such as an expense. */
  endpoint?: string;
  params?: Record<string, string>;
  title?: string;
  subtitle?: string;
  /** Once false, the dialog shows no files and takes no action. */
  isCurrent: StillCurrent;
  canAttach?(): boolean;
  canDelete?(): boolean;
  /** Sent as soon as the list has been read. */
  files?: readonly File[];
  /** Opens the file picker at once. */
  pick?: boolean;
  /** Offers to delete the record's only file. Of several the person picks one in the list. */
  remove?: boolean;
  clientKeyFor?(file: File): string;
  /** After every list that the server confirmed; null when the record has no files. */
  onChange?(collection: ReceiptCollection | null): unknown;
  /** An upload began, ended or failed: `state.receiptUploadByKey` says which. */
  onUpload?(): void;
}

declare global {
  interface Globals {
    /** Nothing when the request is not current, or the dialog is busy with another record. */
    openFinanceReceipts(request: FinanceReceiptsRequest): Promise<HTMLDialogElement | undefined>;
  }
}

export type ByDate<Value> = Record<string, Value>;

/** Made or not. Null after a write that got no answer: only the next read can tell. */
export type PaymentMarks = ByDate<boolean | null>;

export type ReceiptReadStatus = "loading" | "ready" | "saved" | "error" | "unavailable";

export interface WorkdayReceiptLoad {
  /** Names the actor, the city and the date. */
  key: string;
  status: ReceiptReadStatus;
  receipts: ByDate<ReceiptCollection>;
}

export interface PayoutAccess {
  canMark?: boolean;
  canAttach?: boolean;
  canDelete?: boolean;
}

/** One month of a city's payouts to its regional manager, as one person may see it. */
export interface RegionalSalaryLoad {
  actor: string;
  month: string;
  status: ReceiptReadStatus;
  /** Empty while the city has no regional manager. */
  regionalUserId: string;
  /** Absent until they are read. A later read that fails leaves them. */
  marks?: PaymentMarks;
  receipts: ByDate<ReceiptCollection>;
  amounts: ByDate<number>;
  /** What was paid on the days whose amount has changed since. */
  invalidated: ByDate<number>;
  access: PayoutAccess;
  offlineSavedAt?: number;
  /** A write has ended since the request left, so its answer may lack it. */
  isOvertaken?: boolean;
}

// The stores hold, by city code, the month that was read last. The summary and the director's screens share them.
declare module "./state" {
  interface AppState {
    workdayReceiptLoad?: WorkdayReceiptLoad;
    /** The month that the marks and receipts are of. Of any other nothing is known. */
    summaryMarksMonthByCity: Record<string, string>;
    summaryMarksByCity: Record<string, PaymentMarks>;
    summaryShipmentReviewsByCity: Record<string, ByDate<ShipmentReview>>;
    summaryReceiptsByCity: Record<string, ByDate<ReceiptCollection>>;
    regionalSalaryLoadByCity: Record<string, RegionalSalaryLoad>;
    /** By the JSON text of actor, city, date and kind. */
    receiptUploadByKey: Record<string, "uploading" | "error">;
  }
}
