import type { OutboxEntry } from "../../../contracts/outbox";
import { OUTBOX_SYNC_TAG } from "../../../lib/net/shell-cache";
import { noteWaited } from "../../../lib/net/waited-writes";
import { asRecord, asText } from "../../../lib/parse";
import { intentKey } from "./bodies";
import { changeWaiting } from "./queue";
import { OFFLINE } from "./state";

const LONGEST_SERVER_WAIT_MS = 900_000;

/** How long the other tabs, and this one after a reload, leave a write to the screen that sends it itself. */
export const OTHER_TABS_WAIT_MS = 30_000;

export function isThriftyLine(): boolean {
  const { saveData, effectiveType } = asRecord(Reflect.get(navigator, "connection"));
  return saveData === true || ["2g", "slow-2g"].includes(asText(effectiveType));
}

export function retryDelayMs(attempts = 1): number {
  const delay = Math.min(300_000, 5000 * 2 ** Math.min(6, Math.max(0, attempts - 1)));
  return isThriftyLine() ? Math.max(60_000, delay) : delay;
}

/** The service worker wakes for this tag when the network returns and tells the pages to send. */
export function requestBackgroundSync(): void {
  if (globalThis.TarkelNativeShell?.bundled) return;
  navigator.serviceWorker?.ready
    .then((registration) => Reflect.get(registration, "sync")?.register(OUTBOX_SYNC_TAG))
    .catch(() => {
      // The "online" event does the same wherever the platform will not.
    });
}

export async function deferRetry(entry: OutboxEntry, message: string, retryAfterMs = 0): Promise<void> {
  const isDeferred = await changeWaiting(entry, ({ attempts }) => ({
    attempts: attempts + 1,
    lastError: (message || "Сеть временно недоступна").slice(0, 240),
    nextRetryAt: Date.now() + Math.max(retryDelayMs(attempts + 1), Math.min(retryAfterMs, LONGEST_SERVER_WAIT_MS)),
  }));
  if (!isDeferred) return;
  noteWaited(intentKey(entry.body));
  requestBackgroundSync();
}

/** When a waiting entry is due. No wait is ever this long, so a time beyond it was set by a clock since corrected. */
export function dueAt({ id, nextRetryAt = 0 }: OutboxEntry): number {
  if (OFFLINE.sentDirectly.has(id)) return Date.now() + OTHER_TABS_WAIT_MS;
  return nextRetryAt > Date.now() + LONGEST_SERVER_WAIT_MS ? 0 : nextRetryAt;
}

export function isDue(entry: OutboxEntry): boolean {
  return entry.status === "pending" && dueAt(entry) <= Date.now();
}
