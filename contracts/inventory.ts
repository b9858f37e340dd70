import type { OfflineCapabilityLease } from "./offline-operations";
import type { InventoryFileDescriptor } from "./stored-files";

/**
 * A city's stock, its named equipment and its monthly revisions (stock-takes).
 *
 * Every direct write carries one `Idempotency-Key` per intent (`createCommand` does), so that a second press after a
 * lost reply changes nothing twice. What a write was made from goes with it as `expectedCurrent`: the row's
 * `_offlineCurrent`. A row that has changed since is refused with 409 and `conflict`, and must be read again.
 */

/** What the server compares before it applies a write. Hand it back as it came. */
export type InventoryBaseline = Record<string, unknown>;

export type StockCategory = "camera" | "lens" | "power" | "battery" | "accessory" | "light" | "other";
export type StockStatus = "working" | "repair" | "broken" | "reserve" | "lost";

/** One row of a city's stock. */
export interface InventoryItem {
  /** Decimal; one counter gives the ids of rows, revisions and their lines. */
  id: string;
  name: string;
  category: StockCategory;
  qty: number;
  status: StockStatus;
  comment: string;
  /** 0 while the row is not in repair. */
  repair_qty: number;
  repair_note: string;
  /** For one piece, in the city's currency, with its fraction. Null when it is not known, never 0 for that. */
  price: number | null;
  priceSource: string;
  /** An ISO time, or empty. */
  priceUpdatedAt: string;
  serial: string;
  /** The photo that all cities see for this model. */
  modelPhoto?: { id: string; name: string };
  filesCount: number;
  /** Further names for the search. */
  aliases: string[];
  /** Absent for observers, as is the next one. Both are equal, so that commands of both kinds can follow each other. */
  _offlineCurrent?: InventoryBaseline;
  _offlineWriteoffCurrent?: InventoryBaseline;
}

/** GET /api/inventory?city= */
export interface StockReply {
  ok: true;
  city: string;
  items: InventoryItem[];
  /** Pieces, not rows. */
  totals: Partial<Record<StockStatus, number>>;
  /** Quantity times price over the priced rows. */
  park_value: number;
  items_no_price: number;
  /** For a new row. Absent for observers. */
  offlineCurrent?: InventoryBaseline;
  offlineOperations: OfflineCapabilityLease;
}

/** The answer of the danger dialog. */
export interface LossReason {
  reason: string;
  proof?: { name: string; data: string } | null;
}

/** POST /api/inventory. A member that is left out keeps its value. Without `id` it makes a row. */
export interface StockBody extends Partial<LossReason> {
  city: string;
  id?: string;
  name?: string;
  category?: string;
  /** Whole, as a number or as text. A lower one needs a `reason`. */
  qty?: number | string;
  status?: string;
  comment?: string;
  repair_qty?: number;
  repair_note?: string;
  /** Null takes the price away. */
  price?: number | string | null;
  expectedCurrent?: InventoryBaseline;
}

/** Of POST /api/inventory, and of the serial's write. */
export interface StockItemReply {
  ok: true;
  id: string;
  /** With its new `_offlineCurrent`. */
  item: InventoryItem;
}

export interface SerialReply extends StockItemReply {
  /** A serial was replaced, and the owner has been told. */
  changed_nonempty: boolean;
  /** Another camera of the city has it too. */
  dup: boolean;
}

/** POST /api/inventory/<id>/split, with the row's `expectedCurrent` alone: a row of n cameras becomes n rows of one. */
export interface UnitSplitReply {
  ok: true;
  /** Rows that were added. */
  created: number;
}

/** POST /api/inventory/<id>/split: a body that was sold with its lens becomes two rows. */
export interface BundleSplitBody {
  mode: "bundle";
  expected: Pick<
    InventoryItem,
    "category" | "name" | "qty" | "status" | "comment" | "repair_qty" | "repair_note" | "serial" | "price"
  >;
  /** Prices as they were typed. */
  body: { name: string; price: string };
  component: { name: string; price: string | null };
  reason: string;
}

export interface BundleSplitReply {
  ok: true;
  /** "noop" when the row had been split so before. */
  outcome: "split" | "noop";
}

/** GET /api/inventory/move-destinations?city= */
export interface MoveDestinationsReply {
  ok: true;
  city: string;
  cities: { code: string; title: string }[];
}

/** POST /api/inventory/move */
export interface MoveBody {
  itemId: string;
  toCity: string;
  qty: number;
  expectedCurrent?: InventoryBaseline;
}

export interface MoveReply {
  ok: true;
  moved: number;
}

export type EquipmentKind = "camera" | "lens" | "flash" | "other";
export type EquipmentStatus = "in_stock" | "issued" | "repair" | "written_off";

/** A single piece with a holder in place of a quantity. */
export interface InventoryUnit {
  id: string;
  name: string;
  kind: EquipmentKind;
  serial: string;
  /** 0 when it is not known. */
  cost: number;
  note: string;
  status: EquipmentStatus;
  /** Also of a unit that went into repair from somebody's hands. */
  holder_name: string;
  /** Send it back with an edit. */
  revision: number;
}

/** GET /api/equipment?city= */
export interface EquipmentReply {
  ok: true;
  city: string;
  items: InventoryUnit[];
  /** Units. */
  totals: Partial<Record<EquipmentStatus, number>>;
}

/** POST /api/equipment. A new unit is in stock. "issued" and "written_off" are not set here, but by the calls below. */
export interface EquipmentBody {
  city: string;
  id?: string;
  name?: string;
  kind?: string;
  serial?: string;
  cost?: number | string;
  note?: string;
  status?: string;
  revision?: number;
}

/** Of every write to a unit. */
export interface EquipmentWriteReply {
  ok: true;
  id: string;
  item: InventoryUnit;
}

/**
 * POST /api/equipment/<id>/issue. The way back is POST /api/equipment/<id>/return, a write-off …/cancel (`LossReason`).
 * All three carry the unit's `revision`: a later handover to the same person is another one, and a return takes the unit
 * only from whom the card named.
 */
export interface IssueBody {
  employee_id: string;
  note: string;
}

/** GET /api/inventory-access?city=, and of POST /api/inventory-access with `{ open, city }`. */
export interface InventoryAccessReply {
  ok: true;
  open: boolean;
  city: string;
  cities: { code: string; title: string; open: boolean; updated_by: string; updated_at: string }[];
  can_toggle: boolean;
  updated_by: string;
  updated_at: string;
}

/** A file of a row or a revision that may be kept on the device. */
export type InventoryBinary = InventoryFileDescriptor & { ownerItemId?: string; name: string };

/** GET /api/inventory/<id>/files. A file itself is at …/files/<file id>, a model's photo at /api/inventory/model-files/<id>. */
export interface ItemFilesReply {
  ok: true;
  items: { id: string; name: string; mime: string }[];
  offlineOperations: OfflineCapabilityLease;
  /** Absent for observers, as is the next one. */
  offlineCurrent?: InventoryBaseline;
  /** Only for cameras, lenses and power banks. */
  modelOfflineCurrent?: ModelPhotos;
  binaryFiles: InventoryBinary[];
}

export interface ModelPhotos extends InventoryBaseline {
  modelKey: string;
  /** The name has two segments before the one that people see, each ended by a colon. Only one is available. */
  files: { id: string; name: string; created_at: string; available: boolean }[];
}

export type RevisionVerdict = "" | "ok" | "diff" | "missing";

/** A row as it stood when the revision began. */
export interface InventoryRevisionLine {
  id: number;
  item_id: string;
  name: string;
  category: StockCategory;
  serial: string;
  qty_expected: number;
  /** Null until it is checked. */
  qty_actual: number | null;
  verdict: RevisionVerdict;
  price_minor: number | null;
  comment: string;
  checked_by: string;
  /** "YYYY-MM-DD HH:MM:SS" in the city's zone; null until it is checked. */
  checked_at: string | null;
  photo_count: number;
  _offlineCurrent?: InventoryBaseline;
}

export interface RevisionCounts {
  total: number;
  checked: number;
  ok: number;
  diff: number;
  missing: number;
}

/** A city's stock-take of one month. */
export interface InventoryRevision {
  id: number;
  city: string;
  month: string;
  status: "open" | "done";
  lines: InventoryRevisionLine[];
  counts: RevisionCounts;
  /** Null while it is open, and where nothing that is short has a price. */
  losses_minor: number | null;
  etag: string;
  started_by: string;
  started_at: string;
  finished_at: string;
  finished_by: string;
  note: string;
  _offlineCurrent?: InventoryBaseline;
  _offlineApplyCurrent?: InventoryBaseline;
}

/** A finished revision in the archive. One from before the check lists has neither `id` nor `counts`. */
export interface RevisionSummary {
  id?: number;
  month: string;
  finished_at: string;
  finished_by: string;
  counts?: RevisionCounts;
  losses_minor: number | null;
}

/** GET /api/inventory/audit?city= */
export interface RevisionReply {
  ok: true;
  city: string;
  /** The city's current month. An open revision may be of an earlier one. */
  month: string;
  audit: InventoryRevision | null;
  /** Newest first, twelve at most. */
  history: RevisionSummary[];
  offlineCurrent?: InventoryBaseline;
  offlineOperations: OfflineCapabilityLease;
}

/** GET /api/inventory/audit/history?audit_id=, and /api/regional/inventory/audit/history?audit_id= */
export interface RevisionReportReply {
  ok: true;
  audit: InventoryRevision;
}

/** POST /api/inventory/audit/start with `{ city }` */
export interface RevisionStartReply {
  ok: true;
  audit: InventoryRevision;
  /** An open one was there already. */
  resumed: boolean;
}

export interface RevisionCheckReply {
  ok: true;
  line: InventoryRevisionLine;
  etag: string;
}

export interface RevisionFinishReply {
  ok: true;
  audit: InventoryRevision;
  /** Rows whose quantity was changed. */
  applied: number;
}

export interface RevisionPhoto {
  id: string;
  name: string;
  mime: string;
  by: string;
  /** Both null for a photo of the whole month. */
  auditId: number | null;
  lineId: number | null;
  canDelete: boolean;
  _offlineCurrent?: InventoryBaseline;
}

/** GET /api/inventory-audit/files?city=&month=. A photo itself is at /api/inventory-audit/files/<id>. */
export interface RevisionPhotosReply {
  ok: true;
  city: string;
  month: string;
  currentMonth: string;
  items: RevisionPhoto[];
  uploadTargets: { auditId: number | null; lineId: number | null; label: string }[];
  binaryFiles: InventoryBinary[];
  offlineCurrent: InventoryBaseline;
  offlineOperations: OfflineCapabilityLease;
}
