import type { OutboxBridge } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import { OUTBOX_DATABASE, OUTBOX_STORE, SNAPSHOT_STORE } from "../../../lib/domain/outbox-place";

type Timer = ReturnType<typeof setTimeout>;

interface OfflineState {
  readonly DB_NAME: string;
  readonly DB_VERSION: number;
  readonly STORE: string;
  readonly SNAPSHOTS: string;
  /** The paths of a photographer's envelopes. */
  readonly QUEUEABLE: ReadonlySet<string>;
  /** For the rest of the page's life. */
  paused: boolean;
  identityEpoch: number;
  /** The saved identity that a cold start adopted for want of a live profile. */
  hiringOfflineIdentity: { profile: SignedInProfile; actorRef?: string } | null;
  /** Set by a verified read of the personal reminders. */
  reminderAuthority: { scope: string; actorRef: string; savedAt: number } | null;
  initialized: boolean;
  syncing: boolean;
  /** Ids of the entries that a screen of this page sends itself. */
  readonly sentDirectly: Set<string>;
  /** Every screen's files are on the device. */
  offlineUiReady: boolean;
  _db: IDBDatabase | null;
  _retryTimer: Timer | null;
  _writeController: AbortController | null;
}

export const OFFLINE: OfflineState = {
  DB_NAME: OUTBOX_DATABASE,
  DB_VERSION: 1,
  STORE: OUTBOX_STORE,
  SNAPSHOTS: SNAPSHOT_STORE,
  QUEUEABLE: new Set(["/api/my/check", "/api/my/addon-sales"]),
  paused: false,
  identityEpoch: 0,
  hiringOfflineIdentity: null,
  reminderAuthority: null,
  initialized: false,
  syncing: false,
  sentDirectly: new Set(),
  offlineUiReady: false,
  _db: null,
  _retryTimer: null,
  _writeController: null,
};

export const lockOfScreen = (entryId: string) => `tarkel:sent-directly:${entryId}`;

let outboxBridge: OutboxBridge | null = null;

export function keepBridge(bridge: OutboxBridge): void {
  outboxBridge = bridge;
}

export function host(): OutboxBridge {
  if (!outboxBridge) throw new Error("TarkelPWA is used before bind");
  return outboxBridge;
}

export function cancelRetryTimer(): void {
  if (OFFLINE._retryTimer !== null) clearTimeout(OFFLINE._retryTimer);
  OFFLINE._retryTimer = null;
}

/** The outbox draws nothing itself: the sync chip and the connection icon listen for this. */
export function refreshChip(state?: "syncing" | "synced" | "storage-failed"): void {
  dispatchEvent(new CustomEvent("tarkel:outbox-status", { detail: { state } }));
}
