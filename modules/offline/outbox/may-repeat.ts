import type { OutboxEntry } from "../../../contracts/outbox";
import { pwaQueueEligible } from "./rights";

/** A conflict, and what belongs to former rights, would only be refused again. */
export function mayRepeat(entry: OutboxEntry): boolean {
  return entry.status === "failed" && !entry.conflict && pwaQueueEligible(entry);
}
