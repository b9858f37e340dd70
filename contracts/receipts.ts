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
  kind: ReceiptKind;
}

/** What a screen tells the receipts dialog, and how it hears back. */
export interface ReceiptsRequest extends ReceiptTarget {
  canAttach: boolean;
  canDelete: boolean;
  /** The server has just listed the payment's files. */
  onListed(collection: ReceiptCollection): void;
  /** An upload began, ended or failed: `state.receiptUploadByKey` says which. */
  onChange(): void;
}

declare global {
  interface Globals {
    openReceiptsDialog(request: ReceiptsRequest, intent: "see" | "attach" | "delete"): Promise<void>;
  }
}

export type ByDate<Value> = Record<string, Value>;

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
  marks: ByDate<boolean>;
  receipts: ByDate<ReceiptCollection>;
  amounts: ByDate<number>;
  access: PayoutAccess;
}

// The stores hold, by city code, the month that was read last. The summary and the director's screens share them.
declare module "./state" {
  interface AppState {
    workdayReceiptLoad?: WorkdayReceiptLoad;
    summaryMarksByCity: Record<string, ByDate<boolean>>;
    summaryReceiptsByCity: Record<string, ByDate<ReceiptCollection>>;
    regionalSalaryLoadByCity: Record<string, RegionalSalaryLoad>;
    /** By the JSON text of actor, city, date and kind. */
    receiptUploadByKey: Record<string, "uploading" | "error">;
  }
}
