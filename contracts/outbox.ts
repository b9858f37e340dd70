import type { CityRecord } from "./city";
import type { SignedInProfile } from "./profile";
import type { Reply } from "./reply";
import type { AppState } from "./state";

/** Deleted once the server has answered. */
export type PlainKind = "check" | "addon-sale" | "expense-file" | "expense-receipt" | "task-comment";
export type ResourceKind = "task-command" | "task-file" | "task-create-files" | "document-upload" | "operation-command";
export type ReminderKind = "reminder-create" | "reminder-edit" | "reminder-toggle" | "reminder-delete";
export type OwnKind = "profile-edit" | "gallery-create" | "gallery-photo";
export type HiringKind = "hiring-create" | "hiring-edit" | "hiring-command";
export type ShiftKind = "shift-request" | "shift-withdraw";
/** Verified before it is sent, proven by a receipt and then kept as a confirmation. */
export type ScopedKind =
  ResourceKind | ReminderKind | OwnKind | HiringKind | ShiftKind | "task-create" | "summary-note";
export type OutboxKind = PlainKind | ScopedKind;

/** JSON that may hold file objects; they become text only when the write is sent. */
export type WriteBody = Record<string, unknown>;

export interface OutboxMeta {
  kind?: OutboxKind;
  /** For whom the writer made it; the outbox refuses it under anybody else. */
  actorRef?: string;
  personalScope?: string;
  method?: string;
  title?: string;
  domain?: string;
  readPath?: string;
  entityKey?: string;
  operationSequence?: number;
  /** Set by the outbox itself: there was a network when it was made. */
  madeOnline?: boolean;
  taskId?: number;
  taskSequence?: number;
  noteSequence?: number;
  predecessorClientKey?: string;
  /** The Monday of a shift request's week. */
  week?: string;
  entity?: "lead" | "interview";
  entityId?: string | number;
  capability?: unknown;
  /** What a screen notes for itself, such as a check's amount. */
  [field: string]: unknown;
}

/** A write before it is stored. */
export interface OutboxWrite {
  path: string;
  body: WriteBody;
  meta: OutboxMeta;
}

/** Why only a person can move a failed entry on. */
export interface OutboxConflict {
  message?: string;
  /** The message without what a colleague has changed, for a form that shows that in its fields. */
  inShort?: unknown;
  code?: string;
  current?: unknown;
  changedBy?: unknown;
  changedAt?: unknown;
  currentNote?: unknown;
  requestedNote?: unknown;
}

export interface OutboxEntry extends OutboxWrite {
  id: string;
  actorRef: string;
  createdAt: number;
  /** When the takings that it held were typed anew: the server adds the checks that come after them. */
  changedAt?: number;
  attempts: number;
  /** "quarantined" is a row without an owner: kept, never shown and never sent. */
  status: "pending" | "failed" | "quarantined";
  previousStatus?: string;
  lastError: string;
  /** The server may hold it as it stands here, though no answer has come. */
  hasLeft?: boolean;
  /** Absent or 0 is due now. */
  nextRetryAt?: number;
  conflict?: OutboxConflict;
}

/** Neither end rejects: an entry that stays for want of storage is sent once more, under the same key. */
export interface KeptWrite {
  /** Once the server has answered, or the person has taken the write back. */
  drop(): Promise<void>;
  /** No answer came: the outbox goes on with it. */
  handOver(): Promise<void>;
  /** The server has said no: it stands in the queue with that reason until the person sends it again or removes it. */
  refuse(reason: string): Promise<void>;
  /** What it belongs to has got its id. */
  moveTo(path: string, meta: OutboxMeta): Promise<void>;
}

/** A write that the server has taken. */
export interface ProvenWrite {
  path: string;
  /** Without its files. */
  body: WriteBody;
  /** The server's whole reply. */
  receipt: Reply;
  savedAt: number;
}

/** What a proven write leaves behind. */
export interface ScopedConfirmation extends ProvenWrite {
  id: string;
  type: "scoped-confirmation";
  schema: 1;
  actorRef: string;
  kind: ScopedKind;
  city: string;
  personalScope?: string;
  createdAt: number;
  noteSequence?: number;
  taskSequence?: number;
  operationSequence?: number;
}

/** Read in one transaction, so a write is in exactly one list, or in neither once it was removed. */
export interface ActionsSnapshot {
  /** Waiting and failed. */
  pending: OutboxEntry[];
  confirmed: ScopedConfirmation[];
}

/** What a new entry may be chained behind. A confirmation is told by `"type" in row`. */
export type ChainRow = OutboxEntry | (ScopedConfirmation & { meta: OutboxMeta });

export interface WriteAuthority {
  /** Asked again inside the transaction that stores the entry. */
  valid(): boolean;
}

/** What the outbox asks the owner of a kind of write, in this order. */
export interface WriteHooks {
  /** Rejects with the text for the person. */
  authorityFor(write: OutboxWrite): Promise<WriteAuthority>;
  queueable(path: string, body: WriteBody, kind: OutboxKind): boolean;
  /** Inside the storing transaction: may set `body.previousClientKey` and a sequence in `meta`. */
  chain(entry: OutboxEntry, rows: ChainRow[]): void;
  /** False skips the entry in this pass; any error defers it with its message. */
  verify(entry: OutboxEntry): Promise<boolean>;
  /** A `manualReviewError` (a damaged attachment) fails the entry; any other error defers it. */
  wireBody(entry: OutboxEntry): Promise<WriteBody>;
  /** False defers the entry; a `manualReviewError` fails it. */
  acknowledged(entry: OutboxEntry, reply: Reply): Promise<boolean>;
  /** The body for the confirmation; without this hook it is the stored one less its file objects. */
  confirmationBody?(entry: OutboxEntry): WriteBody;
  /** The write that takes the place of a proven one. Inside the transaction that confirms it. */
  next?(entry: OutboxEntry, reply: Reply): WriteBody | undefined;
  /** After the confirmation is stored and announced. Nobody waits for it. */
  confirmed(entry: OutboxEntry, reply: Reply): Promise<void>;
}

/**
 * The one record through which a domain plugs in: its entry `offers` one of the `…OutboxHooks` names below. The outbox
 * knows the rest itself, and refuses or holds a write whose hook is missing.
 * - Hiring: `authorityFor`, `queueable` and `acknowledged` for commands; `verify` and `acknowledged` for creations.
 * - Reminders: `verify`.
 * - Own profile and galleries: `authorityFor`, `queueable`, `verify`, `acknowledged`, `confirmed`, `preload`.
 */
export interface DomainHooks extends Partial<WriteHooks> {
  /** Called whenever the identity was remembered. */
  preload?(): Promise<void>;
  /** Why the server refused, where that does not stand in the reply's `error`. */
  refusalOf?(reply: Reply): string;
}

/** What the outbox asks of `TarkelOfflineResources`. Its scope is also that of the operation commands. */
export interface ResourceEngine {
  bind?(bridge: OfflineEngineBridge): unknown;
  scope(profile?: SignedInProfile): string;
  canRead(profile?: SignedInProfile): boolean;
  canWrite(profile?: SignedInProfile): boolean;
  forget?(): Promise<void>;
}

export interface OutboxBridge extends Pick<Globals, "showToast" | "refreshDayStatus"> {
  getElements(): PageElements;
  getState(): AppState;
}

/** What `TarkelPWA.bind` hands on to the engines for commands and resources. */
export interface OfflineEngineBridge extends OutboxBridge {
  /** The live profile, or in a cold start the adopted one. */
  getProfile(): SignedInProfile | undefined;
  stable(value: unknown): string;
  sha(bytes: BufferSource): Promise<string>;
  blobData(file: Blob): Promise<string>;
}

/** The device's proof of the last identity that the server confirmed; honoured for 24 hours. */
export interface OfflineIdentity {
  schema: 1;
  actorRef: string;
  profile: SignedInProfile;
  cities: Pick<CityRecord, "code" | "title">[];
  savedAt: number;
  personalScope?: string;
  personalActorRef?: string;
  /** When the reminders were last read: a renewed identity does not make them any younger. */
  personalSavedAt?: number;
  /** As it was when this was written; another one since then means that the person has signed out. */
  revokeStamp?: string;
}

/** The values of a form that somebody is filling in, one per actor, city, kind of form and client key. */
export interface HiringDraft {
  id: string;
  prefix: string;
  actorRef: string;
  city: string;
  kind: string;
  personalScope?: string;
  epoch: number;
  schema: 1;
  fields: Record<string, unknown>;
  clientKey: string;
  savedAt: number;
}

export interface OutboxChange {
  kind?: OutboxKind;
  operation?: unknown;
  city?: unknown;
  entityId?: unknown;
  /** The rest only after a confirmed send. */
  actorRef?: string;
  path?: string;
  clientKey?: string;
  receipt?: Reply;
}

/** The end of one write. Every tab of the same person hears it, whichever of them sent or removed the write. */
export interface WriteEnding {
  kind?: OutboxKind;
  actorRef: string;
  clientKey: string;
  body: WriteBody;
}

declare global {
  interface Globals {
    hiringOutboxHooks?(): Promise<DomainHooks | undefined>;
    reminderOutboxHooks?(): Promise<DomainHooks | undefined>;
  }

  interface WindowEventMap {
    /** An entry of a scoped kind was queued, deferred, failed, retried, confirmed or removed, in any tab. */
    "tarkel:offline-actions-outbox-changed": CustomEvent<OutboxChange>;
    /** An entry of a plain kind was queued, deferred, failed, retried, confirmed or removed, in any tab. */
    "tarkel:pwa-outbox-changed": CustomEvent<OutboxChange>;
    "tarkel:hiring-outbox-changed": CustomEvent<OutboxChange>;
    "tarkel:offline-actions-confirmed": CustomEvent<WriteEnding & { receipt: Reply }>;
    "tarkel:offline-actions-removed": CustomEvent<WriteEnding>;
    "tarkel:offline-access-paused": Event;
    "tarkel:offline-preference-changed": CustomEvent<{ enabled: boolean }>;
    /** The indicators are out of date. After "storage-failed" they must be drawn without reading the outbox. */
    "tarkel:outbox-status": CustomEvent<{ state?: "syncing" | "synced" | "storage-failed" }>;
  }
}
