import type { OutboxEntry } from "../../../contracts/outbox";
import { sleep, waitAtMost } from "../../../lib/async";
import { flushQueue } from "./flush";
import { changeQueued, queuedEntries } from "./queue";
import { OFFLINE } from "./state";

const LOOK_AGAIN_MS = 100;

/**
 * Sends waiting commands at once, whatever pause they are in. A screen may already show what one has done whose answer is late
 * or was lost, and only that answer can tell it from a colleague's change.
 */
export async function askForAnswers(waiting: readonly OutboxEntry[], patienceMs: number): Promise<void> {
  const ids = new Set(waiting.map(({ id }) => id));
  let isOver = false;

  async function outboxRests(): Promise<void> {
    while (OFFLINE.syncing && !isOver) await sleep(LOOK_AGAIN_MS);
  }

  async function ask(): Promise<void> {
    await outboxRests();
    for (const entry of waiting) {
      await changeQueued(entry, (row) => row.status === "pending" && Object.assign(row, { nextRetryAt: 0 }));
    }
    // It returns at once where somebody else has begun a pass meanwhile.
    await flushQueue();
    await outboxRests();
  }

  /** A busy outbox may have the answers long before it rests. */
  async function areAnswered(): Promise<void> {
    const isPending = ({ id, status }: OutboxEntry) => status === "pending" && ids.has(id);
    while (!isOver && (await queuedEntries()).some(isPending)) await sleep(LOOK_AGAIN_MS);
  }

  await waitAtMost(Promise.race([ask(), areAnswered()]), patienceMs).finally(() => {
    isOver = true;
  });
}
