import type { OutboxEntry } from "../../../contracts/outbox";
import { sleep, waitAtMost } from "../../../lib/async";
import { outbox } from "./host";

const PATIENCE_MS = 5000;
const LOOK_AGAIN_MS = 100;

/**
 * Sends waiting commands at once, whatever pause they are in. A screen may already show what one has done whose answer is late
 * or was lost, and only that answer can tell it from a colleague's change.
 */
export async function askForAnswers(waiting: readonly OutboxEntry[]): Promise<void> {
  const { PWA, pwaFlushQueue, pwaQueueChangeExisting } = outbox();
  async function ask(): Promise<void> {
    while (PWA.syncing) await sleep(LOOK_AGAIN_MS);
    for (const entry of waiting) {
      await pwaQueueChangeExisting(entry, (row) => row.status === "pending" && Object.assign(row, { nextRetryAt: 0 }));
    }
    await pwaFlushQueue();
  }
  await waitAtMost(ask(), PATIENCE_MS);
}
