// The way out of the outbox. Its code follows the first frame: until then, what is stored waits as without a network.
import type { OutboxEntry } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
// Brings what the build makes of an `import()`. Not `later()`: where the app could not start there is no first frame.
import "../../../lib/net/later";
import { accessFence } from "./fence";
import { hold } from "./hold";
import { queueRecords } from "./queue";
import { cancelRetryTimer, OFFLINE } from "./state";
import { noteChange } from "./stillness";

const TRY_AGAIN_MS = 15_000;
const ANSWER_MS = 5000;

const loadFlush = () => import("./flush");
const loadAnswers = () => import("./answers");
const loadFailed = () => import("./failed-entries");
const loadReconcile = () => import("./reconcile");
const loadSend = () => import("./send");

let flush: Awaited<ReturnType<typeof loadFlush>> | undefined;

export async function bringSending(): Promise<void> {
  flush ??= await loadFlush();
}

async function doesAnythingWait(): Promise<boolean> {
  // The pass itself deals with a storage that cannot be read.
  const rows = await queueRecords().catch(() => undefined);
  return rows?.length !== 0;
}

/** One pass over the acting person's due entries, oldest first and documents last. It never rejects, and during a pass it returns at once. */
export async function flushQueue(): Promise<void> {
  // What is left of a tab that has ended must leave too, whether or not this page has heard of it.
  noteChange();
  if (!flush) {
    if (!navigator.onLine || !(await doesAnythingWait())) return;
    try {
      await bringSending();
    } catch (error) {
      console.warn("[offline] the outbox cannot send yet", error);
      cancelRetryTimer();
      OFFLINE._retryTimer = setTimeout(flushQueue, TRY_AGAIN_MS);
    }
  }
  return flush?.flushQueue();
}

/**
 * What enters the outbox during the work leaves together, after it: the delivery of one deleted document takes away the
 * reads that the next command of this device would stand on.
 */
export async function holdQueue<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await hold(work);
  } finally {
    void flushQueue();
  }
}

/** Sends these at once, whatever pause they are in, and waits until the server has answered each, or the time is up. */
export async function askForAnswers(waiting: readonly OutboxEntry[], patienceMs = ANSWER_MS): Promise<void> {
  return (await loadAnswers()).askForAnswers(waiting, patienceMs);
}

/** Sends one failed entry again. False for one with a conflict, which a repeat would only meet again. */
export async function retryEntry(entry: OutboxEntry): Promise<boolean> {
  return (await loadFailed()).retryEntry(entry);
}

export async function retryFailed(): Promise<void> {
  return (await loadFailed()).retryFailed();
}

type FailedEntries = Awaited<ReturnType<typeof loadFailed>>;

/** Removes one entry; what waits behind it still goes out. False when it has moved on. */
export async function discardRejected(...given: Parameters<FailedEntries["discardRejected"]>): Promise<boolean> {
  return (await loadFailed()).discardRejected(...given);
}

/** Removes it with what waits behind it. */
export async function discardWithFollowers(
  ...given: Parameters<FailedEntries["discardWithFollowers"]>
): Promise<boolean> {
  return (await loadFailed()).discardWithFollowers(...given);
}

/**
 * Removes the confirmations that a fresh read contains. `listedIds` are those from before the read began: one that
 * was written while it was on its way may be newer than its reply.
 */
export async function reconcileScoped(path: string, reply: Reply, listedIds: Iterable<string> = []): Promise<void> {
  const fence = accessFence();
  const listed = [...listedIds];
  const { reconcileScoped: reconcile } = await loadReconcile();
  if (fence.holds()) await reconcile(path, reply, listed);
}

export async function sweepSpentRows(): Promise<void> {
  return (await loadReconcile()).sweepSpentRows();
}

export async function blobToDataUrl(file: Blob): Promise<string> {
  return (await loadSend()).blobToDataUrl(file);
}
