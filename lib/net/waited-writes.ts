/**
 * The writes of this page that have really waited on the device. The outbox tells of their arrival in words of its own; a
 * press that went out at once ends in those of its action. So a person hears of each write's end once.
 */

import type { OutboxEntry } from "../../contracts/outbox";

/** Less than what makes a person press again. Until then a write has gone out "at once". */
export const AT_ONCE_MS = 4000;

/** By the key of each write that this page has stored, whether it has waited. */
const waited = new Map<string, boolean>();

export function noteStored(key: string): void {
  waited.set(key, !navigator.onLine || hasWaited(key));
}

/** Also when a person has been told that it waits. */
export function noteWaited(key: string): void {
  waited.set(key, true);
}

export const hasWaited = (key: string) => waited.get(key) === true;

/** The page that has stored it would be telling how it ends. */
export const isStoredHere = (key: string) => waited.has(key);

/** Made without a network and never sent since, so its person may still change it or take it back. */
export const isUnseen = ({ status, attempts, hasLeft, nextRetryAt, meta }: OutboxEntry) =>
  status === "pending" && attempts === 0 && !hasLeft && !nextRetryAt && meta.madeOnline === false;
