import type { OutboxEntry } from "../../../contracts/outbox";
import { describeEntry, notifyQueueChanged } from "./events";
import { requestBackgroundSync } from "./retry";
import { refreshChip } from "./state";

/** While somebody stores many writes at once nothing leaves, and one notice for each kind follows in the end. */

let holds = 0;
const unannounced = new Map<unknown, OutboxEntry>();

export const isHeld = () => holds > 0;

export function announceStored(entry: OutboxEntry): void {
  if (holds) return void unannounced.set(entry.meta.kind, entry);
  notifyQueueChanged(describeEntry(entry));
  refreshChip();
  requestBackgroundSync();
}

export async function hold<Result>(work: () => Promise<Result>): Promise<Result> {
  holds += 1;
  try {
    return await work();
  } finally {
    holds -= 1;
    const entries = holds ? [] : [...unannounced.values()];
    if (!holds) unannounced.clear();
    for (const entry of entries) announceStored(entry);
  }
}
