import { ask } from "../../../lib/net/ask";
import { type BatchReply, SHELL_CACHE_PREFIX, WARM_UP_BATCH, WARM_UP_BATCH_SIZE } from "../../../lib/net/shell-cache";
import { asRecord, isCount } from "../../../lib/parse";

const REPLY_LIMIT_MS = 20_000;

type Batch = Pick<BatchReply, "ok" | "nextCursor" | "done">;

/** Nothing for the answer of another build's worker, or one that would make the warm-up skip files or never end. */
export function readBatch(reply: unknown, build: string, cursor: number): Batch | undefined {
  const { type, cacheName, ok, total, nextCursor, done } = asRecord(reply);
  if (type !== WARM_UP_BATCH || cacheName !== SHELL_CACHE_PREFIX + build) return undefined;
  if (typeof ok !== "boolean" || !isCount(total) || !isCount(nextCursor)) return undefined;
  if (nextCursor < cursor || nextCursor > Math.min(total, cursor + WARM_UP_BATCH_SIZE)) return undefined;
  const isDone = ok && nextCursor === total;
  if (done !== isDone || (ok && !isDone && nextCursor === cursor)) return undefined;
  return { ok, nextCursor, done: isDone };
}

export async function askForBatch(
  worker: ServiceWorker,
  build: string,
  cursor: number,
  isCabinet: boolean,
): Promise<Batch | undefined> {
  const answer = await ask(worker, { type: WARM_UP_BATCH, cursor, isCabinet }, REPLY_LIMIT_MS);
  return readBatch(answer, build, cursor);
}
