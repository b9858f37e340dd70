import type { OutboxConflict, OutboxEntry } from "../../../contracts/outbox";
import { canDoWithout, changeSameCount, isPress } from "../../../lib/domain/offline-catalogue";
import { asText } from "../../../lib/parse";
import { lineWithout } from "./bodies";
import { type OpenTransaction, transactOutbox } from "./database";
import { notifyQueueChanged } from "./events";
import { readEntries, readStored } from "./queue";
import { OFFLINE } from "./state";

const TASK_ASIDES = ["check", "comment", "attach"];

/** Nothing stands on one of these. A check's correction is judged by the amount that its person saw. */
const isAside = ({ meta, body }: OutboxEntry) =>
  isPress(body.offlineOperation, body) ||
  asText(body.offlineOperation).startsWith("check.") ||
  (meta.kind === "task-command" && TASK_ASIDES.includes(asText(body.action)));

/** What can do without the refused one goes out, and what counts on it is refused for the same reason. */
async function settleLine(open: OpenTransaction, refused: OutboxEntry, refusal: Partial<OutboxEntry>): Promise<void> {
  const isHeld = (row: OutboxEntry) => !isAside(refused) && !canDoWithout(refused.body, row.body);
  const { leaving, movedUp } = lineWithout(refused, await readEntries(open), isHeld);
  const fallen = leaving.filter((row) => row !== refused && changeSameCount(refused.body, row.body));
  for (const row of [...movedUp, ...fallen.map((row) => ({ ...row, ...refusal }))]) open.store(OFFLINE.STORE).put(row);
}

/** With a conflict it can only be removed; without one it can also be tried again. */
export async function failEntry(entry: OutboxEntry, lastError: string, conflict?: OutboxConflict): Promise<boolean> {
  async function fail(open: OpenTransaction): Promise<boolean> {
    const stored = await readStored(open, entry);
    if (stored?.status !== "pending") return false;
    const refusal = { status: "failed", lastError, ...(conflict && { conflict }) } as const;
    open.store(OFFLINE.STORE).put({ ...stored, ...refusal, attempts: stored.attempts + 1 });
    await settleLine(open, stored, refusal);
    return true;
  }
  const isFailed = await transactOutbox(OFFLINE.STORE, "readwrite", fail, "Очередь не обновлена на устройстве");
  if (isFailed) notifyQueueChanged({ kind: entry.meta.kind });
  return isFailed;
}
