/**
 * Tells who says how a write has ended, so that a person hears of it once. If it went out at once, the screen says «Чек
 * исправлен». If it has waited for a network, the outbox says later that it has arrived.
 */

import type { OutboxEntry } from "../../contracts/outbox";

/** A write that takes no longer has gone out "at once". */
export const AT_ONCE_MS = 4000;

/** By the key of each write that this page has stored, whether it has waited. */
const waited = new Map<string, boolean>();

export function noteStored(key: string): void {
  waited.set(key, !navigator.onLine || hasWaited(key));
}

/** To be called when a write has waited, or the person was told that it waits. */
export function noteWaited(key: string): void {
  waited.set(key, true);
}

export const hasWaited = (key: string) => waited.get(key) === true;

/** False if another tab has stored the write, or a page that is gone. */
export const isStoredHere = (key: string) => waited.has(key);

/** Made without a network and never sent since, so its person may still change it or take it back. */
export const isUnseen = ({ status, attempts, hasLeft, nextRetryAt, meta }: OutboxEntry) =>
  status === "pending" && attempts === 0 && !hasLeft && !nextRetryAt && meta.madeOnline === false;
