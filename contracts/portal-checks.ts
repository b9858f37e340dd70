// The photographer's own checks and add-on sales. Checks are in whole units, sales in minor units.
import type { AddonProduct, AddonSale, AddonTotals } from "./addons";
import type { GameResult } from "./game";
import type { OfflineCapabilityLease } from "./offline-operations";

/** Who the device believed itself to be when the write was made. The server refuses it from anybody else. */
export interface PortalWriteOwner {
  expected_actor: string;
  expected_employee_id: string;
  expected_uid: number;
}

/** The body of POST /api/my/check. The outbox compares bodies as text, so the order of the members is fixed. */
export interface PortalCheckEnvelope extends PortalWriteOwner {
  amount: number;
  client_key: string;
  expected_city: string;
  source_event_at: string;
}

export interface PortalCheckRow {
  id: string;
  /** Empty for a check that came another way than through the cabinet. */
  client_key: string;
  amount: number;
  /** "HH:MM" in the city's zone. */
  at: string;
  source: string;
  sourceLabel: string;
  voided: boolean;
  deletionReason: string;
  deletedBy: string;
  /** To whom a manager has given the exit with this check, which counts as deleted then. Else empty. */
  movedTo: string;
  /** The sum that the photographer knows, and who has changed it. */
  correction?: { before: number; reason: string; by: string };
  editSecLeft: number;
  _offlineCurrent?: unknown;
}

/** What the receipt sounds compare from one read to the next. */
export interface ReceiptAudio {
  available: true;
  date: string;
  employeeId: string;
  cityCode: string;
  /** The last to arrive is the first. `createdAt` is "YYYY-MM-DD HH:MM:SS" in UTC. */
  checks: { id: string; amountMinor: number; status: "confirmed"; createdAt: string }[];
}

/** GET /api/my/checks */
export interface PortalChecksReply {
  ok: true;
  date: string;
  shiftTotal: number;
  count: number;
  checks: PortalCheckRow[];
  game: GameResult;
  receiptAudio: ReceiptAudio;
  offlineOperations: OfflineCapabilityLease;
}

/** POST /api/my/check */
export interface PortalCheckReceipt {
  ok: true;
  durable: true;
  durableProof: {
    checkId: string;
    clientKey: string;
    employeeId: string;
    city: string;
    source: "manual";
    amountMinor: number;
    businessDate: string;
  };
  check: PortalCheckRow;
  dayDate: string;
  shiftTotal: number;
  dedup: boolean;
  game: GameResult;
}

export interface PortalHistoryItem
  extends Pick<PortalCheckRow, "amount" | "voided" | "deletionReason" | "deletedBy" | "movedTo" | "correction"> {
  date: string;
  time: string;
}

/** GET /api/my/checks-log */
export interface PortalCheckHistory {
  ok: true;
  items: PortalHistoryItem[];
  offlineOperations: OfflineCapabilityLease;
}

export interface PortalSaleItem {
  product_id: string;
  quantity: number;
  line_total_minor: number;
}

export interface PortalAddonProduct extends AddonProduct {
  qty_remaining: number;
  commission_pct: number;
}

/** GET /api/my/addon-sales */
export interface PortalAddonSales {
  can_sell: boolean;
  /** Why not: "no_workday", "no_shift", "not_issued", "sold_out" or "closed". */
  stock_state: string;
  reason: string;
  /** What is on hand. */
  products: PortalAddonProduct[];
  /** Newest first. */
  sales: (AddonSale & { client_key: string })[];
  totals: AddonTotals;
}

declare module "./state" {
  interface AppState {
    /** The last read of the day's add-on sales; the pay card adds their commission. */
    myAddon?: PortalAddonSales;
  }
}

declare global {
  interface Globals {
    /** Opens the check dialog, with this amount in it unless an unconfirmed check has to come first. */
    openCheckDialogForToday(amount?: number): Promise<void>;
    /** Reads `state.myAddon`, and paints `#todayAddon` where the page has it. Never rejects. */
    loadMyAddonSales(): Promise<boolean | undefined>;
    openAddonSaleDialog(): Promise<void>;
  }
}
