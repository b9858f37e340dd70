import type { SignedInProfile } from "./profile";
import type { SavedStartup } from "./state";

/** The saved-read layer. It is not built yet: every caller works without it. */
export interface OfflineReads {
  accessGeneration(): number;
  /** Raised whenever a saved copy is answered in place of the network. */
  cachedReadGeneration(): number;
  restoreStartup(): Promise<SavedStartup | null>;
  rememberIdentity(): Promise<void>;
  /** Sends through `network` and answers a saved copy only when that fails in transport. */
  request(input: RequestInfo | URL, init: RequestInit | undefined, network: typeof fetch): Promise<Response>;
  captureDenial(input: RequestInfo | URL): () => boolean;
  forget(): Promise<void>;
}

/** The device's switch for offline access. Not built yet either; without it access counts as on. */
export interface OfflineAccess {
  isEnabled(): boolean;
  /** A check that stays true until offline access is switched off. */
  capture(): () => boolean;
  /** Raised whenever the switch is turned. */
  generation?(): number;
}

/** Capability-bound offline reads and commands. Not built yet; without it every request goes to the network. */
export interface OfflineOperations {
  read(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;
  /** Puts a write into the outbox and answers 202 with `queued` and its `clientKey`. */
  request(path: string, init: RequestInit, command: OfflineCommandOptions): Promise<Response>;
}

export interface OfflineCommandOptions {
  domain: string;
  operation: string;
  city: string;
  /** The baseline that the server compares before it applies the write. */
  current: unknown;
  entityKey: string;
  title: string;
}

/** A write that waits on the device, as far as other screens look at it. */
export interface OutboxEntry {
  meta: { kind: string; personalScope?: string };
  body: Record<string, unknown>;
}

/** The offline shell and its outbox. Not built yet: its block runs on a stand-by, and the outbox counts as empty. */
export interface OfflineShell {
  bind?(bridge: object): unknown;
  PWA?: { paused?: boolean };
  pwaActorRef?(): string;
  pwaAccessEpoch?(): number;
  pwaRefreshChip?(): unknown;
  pwaHiringForgetIdentity?(): Promise<void>;
  pwaActionsSnapshot?(): Promise<{ pending: OutboxEntry[] }>;
}

export interface OfflineResources {
  /** Names the signed-in person and their rights; a queued write belongs to one such scope. */
  scope(): string;
}

/** For whom, and for which city, views are prepared for work without a network. */
export interface WorksetContext {
  profile: SignedInProfile | null;
  profileKind: "photographer" | "hr" | "manager";
  city: string;
  timeZone: string;
  /** Somebody only looks: nothing is prepared. */
  preview: boolean;
}

/** Prepares a day and a week for work without a network. Not built yet. */
export interface OfflineWorkset {
  bind(bridge: {
    getContext(): WorksetContext;
    request: typeof fetch;
    cityOperationalDateIso(timeZone: string): string;
  }): void;
}

declare global {
  var TarkelOfflineWorkset: OfflineWorkset | undefined;
  var TarkelPWA: OfflineShell | undefined;
  var TarkelOfflineResources: OfflineResources | undefined;
  var TarkelOfflineReads: OfflineReads | undefined;
  var TarkelOfflineAccess: OfflineAccess | undefined;
  var TarkelOfflineOperations: OfflineOperations | undefined;
}
