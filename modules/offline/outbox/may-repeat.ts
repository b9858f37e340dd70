import type { OutboxEntry } from "../../../contracts/outbox";
import { maySendNow } from "./rights";

/** A conflict, and what belongs to former rights, would only be refused again. */
export function mayRepeat(entry: OutboxEntry): boolean {
  return entry.status === "failed" && !entry.conflict && maySendNow(entry);
}
