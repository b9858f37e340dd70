import type { OfflineEngineBridge, OutboxEntry, WriteBody, WriteHooks } from "./outbox";
import type { SignedInProfile } from "./profile";
import type { Reply } from "./reply";

/** Who may write. Screens compare its plain JSON text, so the order of the fields counts. */
export interface ExpectedActor {
  uid: string | null;
  aid: string | null;
  employeeId: string | number | null;
  role: string;
  /** Null is every city. */
  cities: string[] | null;
  readOnly: boolean;
}

/** The server's word that a read may be kept on the device and, unless read-only, be the source of commands. */
export interface OfflineCapabilityLease {
  protocol: 3;
  actor: ExpectedActor;
  /** A city's code, or "personal", "global", "common" or "all". */
  city: string;
  expiresAt: number;
  readOnly: boolean;
}

/** A reply that was kept for its lease. */
export interface OperationRead {
  id: string;
  type: "operation-read";
  schema: 1;
  personalScope: string;
  /** With its query sorted by name. */
  path: string;
  domain: string | undefined;
  value: Reply;
  /** When its request left: it shows every change that had been confirmed by then. */
  askedAt?: number;
  savedAt: number;
  expiresAt: number;
}

export interface OfflineCommandOptions {
  /** Follows from the operation when it is not given. */
  domain?: string;
  /** A name of `lib/domain/offline-catalogue.ts`. */
  operation: string;
  /** The city of the lease that the command stands on. */
  city: string;
  /** The baseline that the server compares before it applies the write; null for a creation without one. */
  current: unknown;
  entityKey: string;
  /** The read that gave lease and baseline; without it, the domain's latest read with a lease for the city. */
  readPath?: string;
  /** How the queue names the command. */
  title?: string;
}

/** A record as the body may hold files in `photos` and `data`, and a `clientKey` of the caller's own. */
export interface OfflineCommandInit {
  method?: string;
  headers?: HeadersInit;
  body?: string | object | null;
}

export interface OfflineReceipt {
  accepted: true;
  offlineProtocol: 3;
  operation: string;
  clientKey: string;
  entityKey: string;
  city: string;
  actor: ExpectedActor;
  actorPrincipal: string;
  beforeHash: string;
  /** Of the reply's `offlineAfter`. */
  afterHash: string;
  /** Of the whole body as it was sent. */
  requestHash: string;
}

export interface AuditPeriodProgress {
  loaded: number;
  total: number;
  complete: boolean;
}

/** Reads that carry a lease, and the commands that stand on them. Every failure is an error with the person's text. */
export interface OfflineOperations extends WriteHooks {
  bind(bridge: OfflineEngineBridge): void;
  actor(profile?: SignedInProfile): ExpectedActor;
  /** As `fetch`. A reply with a lease is kept, and answered again only when the network itself fails. */
  read(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;
  /** Puts a write into the outbox, also online, and answers 202 with `queued` and its `clientKey`. */
  request(path: string, init: OfflineCommandInit, command: OfflineCommandOptions): Promise<Response>;
  /** The leases of a reply under which the present person may write now. */
  capabilities(reply: Reply): OfflineCapabilityLease[];
  snapshots(): Promise<OperationRead[]>;
  /** Whether the latest reply of that read is on the device. It never waits for the network. */
  whenReadSaved(input: RequestInfo | URL): Promise<boolean>;
  /** A check that stays true while the same person with the same rights is acting. */
  guard(): () => boolean;
  saveDraft(key: string, value: unknown, expiresAt: number): Promise<void>;
  getDraft(key: string): Promise<unknown>;
  saveAuditPeriod(
    input: string,
    onProgress?: (progress: AuditPeriodProgress) => void,
  ): Promise<AuditPeriodProgress & { reason: string }>;
  photoMime(bytes: Uint8Array): string | null;
  open(): Promise<boolean>;
  forget(): Promise<void>;
}

/** Who is acting offline. Each function asks about the acting profile unless it is given another. */
export interface OfflineResources {
  bind(bridge: OfflineEngineBridge): void;
  principal(profile?: SignedInProfile): string;
  /** Names the signed-in person and their rights; a queued write belongs to one such scope. */
  scope(profile?: SignedInProfile): string;
  canRead(profile?: SignedInProfile): boolean;
  canWrite(profile?: SignedInProfile): boolean;
  open(kind: "tasks" | "documents"): Promise<boolean>;
  forget(): Promise<void>;
}

/** One baseline and one entity for proposals that have no row of their own to stand on. */
export interface OfflineContextEntry {
  actor: string;
  value: Reply;
  readPath: string;
}

export interface ContextCommandOptions {
  operation: string;
  kind: string;
  title?: string;
  /** Used in place of the kept entry whenever the member is there, even as null. */
  context?: OfflineContextEntry | null;
}

export interface FinanceOffline {
  prime(kind: string, city: string): Promise<OfflineContextEntry | null>;
  adopt(kind: string, city: string, value: Reply, readPath: string, actor?: string): OfflineContextEntry | null;
  current(kind: string, city: string): OfflineContextEntry | null;
  request(
    url: string,
    init: Omit<OfflineCommandInit, "body"> & { body?: string },
    options: ContextCommandOptions & { city: string; onlineFallback?: boolean; expectedActor?: string },
  ): Promise<Response>;
}

export type SecurityAction = "passkey-create" | "vk-bind";

/** Something that needs the person and a connection together, remembered for a day. */
export interface SecurityIntent {
  id: string;
  type: "security-intent";
  actorRef: string;
  action: SecurityAction;
  savedAt: number;
  expiresAt: number;
  vkUserId?: string;
}

/** What the dialog of sign-ins begins with. */
export interface MeantSignIn {
  /** This employee's login and password. */
  employeeId?: string;
  /** A new account for the manager of this city. */
  managerOf?: string;
}

/** Changes of an account's security. Loaded on first use: `loadSecurityOffline` of `lib/net/security-offline.ts`. */
export interface SecurityOffline {
  sensitive(body: WriteBody): boolean;
  protect(body: WriteBody): Promise<WriteBody>;
  wireBody(item: Pick<OutboxEntry, "body">, body: WriteBody): Promise<WriteBody>;
  accepted(item: Pick<OutboxEntry, "body">): Promise<void>;
  prime(kind: string, target: string): Promise<OfflineContextEntry>;
  current(kind: string, target: string): OfflineContextEntry | null;
  request(
    url: string,
    init: OfflineCommandInit,
    options: ContextCommandOptions & { target: string },
  ): Promise<Response>;
  intent(action?: SecurityAction, clear?: boolean, details?: { vkUserId?: unknown }): Promise<SecurityIntent | null>;
  pendingIntent(action?: SecurityAction): Promise<SecurityIntent | null>;
  forget(whose?: { actorRef?: string; all?: boolean }): Promise<void>;
  open(meant?: MeantSignIn): Promise<boolean>;
}

declare global {
  var TarkelOfflineResources: OfflineResources | undefined;
  var TarkelOfflineOperations: OfflineOperations | undefined;
  var TarkelFinanceOffline: FinanceOffline | undefined;

  interface Globals {
    /** Loads `TarkelSecurityOffline` on first use. */
    securityOffline(): Promise<SecurityOffline | undefined>;
  }

  interface WindowEventMap {
    /** A command was confirmed, and its source has been read again. */
    "tarkel:offline-operations-updated": CustomEvent<{ domain: string | undefined; clientKey: string }>;
    /** Null once the copy is gone. */
    "tarkel:offline-operation-read-updated": CustomEvent<{ path: string; value: Reply | null }>;
  }
}
