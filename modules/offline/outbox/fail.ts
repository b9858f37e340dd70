import type { OutboxConflict, OutboxEntry } from "../../../contracts/outbox";
import { canDoWithout } from "../../../lib/domain/offline-catalogue";
import { asText } from "../../../lib/parse";
import { movedUp } from "./bodies";
import { type OpenTransaction, transactOutbox } from "./database";
import { notifyQueueChanged } from "./events";
import { oldestFirst, readEntries, readStored } from "./queue";
import { OFFLINE } from "./state";

const TASK_ASIDES = ["check", "comment", "attach"];

/** Nothing stands on one of these. A check's correction is judged by the amount that its person saw. */
const isAside = ({ meta, body }: OutboxEntry) =>
  asText(body.offlineOperation).startsWith("check.") ||
  (meta.kind === "task-command" && TASK_ASIDES.includes(asText(body.action)));

/** What only stood in line behind it takes its place. */
async function letPass(open: OpenTransaction, refused: OutboxEntry): Promise<void> {
  const { clientKey, previousClientKey: before } = refused.body;
  /** The refused one and those that stay behind it. */
  const held = new Set([clientKey]);
  for (const row of clientKey ? oldestFirst(await readEntries(open)) : []) {
    const { clientKey: key, previousClientKey } = row.body;
    if (!previousClientKey || !held.has(previousClientKey) || row.actorRef !== refused.actorRef) continue;
    if (!isAside(refused) && !canDoWithout(refused.body, row.body)) {
      held.add(key);
      continue;
    }
    open.store(OFFLINE.STORE).put(movedUp(row, before));
  }
}

/** With a conflict it can only be removed; without one it can also be tried again. */
export async function failEntry(entry: OutboxEntry, lastError: string, conflict?: OutboxConflict): Promise<boolean> {
  async function fail(open: OpenTransaction): Promise<boolean> {
    const stored = await readStored(open, entry);
    if (stored?.status !== "pending") return false;
    const failed = {
      ...stored,
      status: "failed",
      attempts: stored.attempts + 1,
      lastError,
      ...(conflict && { conflict }),
    };
    open.store(OFFLINE.STORE).put(failed);
    await letPass(open, stored);
    return true;
  }
  const isFailed = await transactOutbox(OFFLINE.STORE, "readwrite", fail, "Очередь не обновлена на устройстве");
  if (isFailed) notifyQueueChanged({ kind: entry.meta.kind });
  return isFailed;
}
