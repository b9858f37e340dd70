// What this page has seen in the offline database holds until somebody writes there. A live screen would else ask it several
// times at every tick, and nearly always hear the same.
import type { StillCurrent } from "../../../contracts/globals/shell";
import { OUTBOX_WRITES } from "../../../lib/domain/outbox-place";

/** A tab that ends while it writes says nothing, and a browser may keep its word from a page in the background. */
const TRUSTED_MS = 30_000;

let changes = 0;
const otherTabs = globalThis.BroadcastChannel && new BroadcastChannel(OUTBOX_WRITES);
otherTabs?.addEventListener("message", noteChange);

export function noteChange(): void {
  changes++;
}

/** To be taken before the look, or within the transaction that writes. */
export function whileNobodyWrites(): StillCurrent {
  const [seen, since] = [changes, performance.now()];
  return () => otherTabs !== undefined && seen === changes && performance.now() - since < TRUSTED_MS;
}

/**
 * From its creation: a later look waits for this transaction, an earlier one has not seen it. `isOwnNews`: this page takes
 * note of what it writes by itself.
 */
export function noteWrite(transaction: IDBTransaction, isOwnNews = false): void {
  if (!isOwnNews) noteChange();
  transaction.addEventListener("complete", () => otherTabs?.postMessage(null));
  transaction.addEventListener("abort", noteChange);
}
