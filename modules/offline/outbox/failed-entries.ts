import type { OutboxEntry } from "../../../contracts/outbox";
import { pwaChainedTo } from "./bodies";
import { type OpenTransaction, pwaTransact } from "./database";
import { dropCommandDraft } from "./drafts";
import { announceRemoved, describeEntry, pwaNotifyQueueChanged } from "./events";
import { pwaAccessEpoch, pwaFence } from "./fence";
import { pwaFlushQueue } from "./flush";
import { mayRepeat } from "./may-repeat";
import { oldestFirst, pwaQueueAll, pwaQueueChangeExisting, readEntries, readStored } from "./queue";
import { formerScopeTest, isInScope } from "./rights";
import { PWA, pwaRefreshChip } from "./state";

/** What a person can do about a write that failed. The outbox itself never drops one. */

async function makePending(entry: OutboxEntry): Promise<boolean> {
  const isChanged = await pwaQueueChangeExisting(entry, (stored) => {
    return !PWA.paused && mayRepeat(stored) && Object.assign(stored, { status: "pending", nextRetryAt: 0 });
  });
  if (isChanged) pwaNotifyQueueChanged({ kind: entry.meta.kind });
  return isChanged;
}

/** Sends one failed entry again. False for one with a conflict, which a repeat would only meet again. */
export async function pwaRetryEntry(entry: OutboxEntry): Promise<boolean> {
  const isPending = await makePending(entry);
  pwaRefreshChip();
  if (isPending) void pwaFlushQueue();
  return isPending;
}

export async function pwaRetryFailed(): Promise<void> {
  try {
    for (const entry of await pwaQueueAll()) if (entry.status === "failed") await makePending(entry);
  } catch (error) {
    // The storage status has it in the person's words.
    console.warn("[offline] failed entries were not put back", error);
  }
  pwaRefreshChip();
  void pwaFlushQueue();
}

/**
 * Removes a failed entry, or one of former rights, together with the entries chained to it (`pwaChainedTo`), which
 * could never be sent without it, and announces that. Actor, epoch and scope are those under which the row was shown.
 * False when it has moved on.
 */
export async function pwaDiscardRejected(
  row: OutboxEntry,
  actor = row.actorRef,
  epoch = pwaAccessEpoch(),
  personalScope = "",
): Promise<boolean> {
  const fence = pwaFence(actor, epoch);
  if (!fence.holds() || row.actorRef !== actor) return false;
  async function remove(open: OpenTransaction): Promise<OutboxEntry[]> {
    const [stored, rows] = await Promise.all([readStored(open, row), readEntries(open)]);
    if (!stored || JSON.stringify(stored.meta) !== JSON.stringify(row.meta)) return [];
    const isRefused = (stored.status === "failed" && isInScope(stored)) || formerScopeTest()(stored);
    if (!fence.holds() || !isRefused || (personalScope && personalScope !== stored.meta.personalScope)) return [];
    const chain = [stored, ...pwaChainedTo(stored, oldestFirst(rows))];
    for (const { id } of chain) open.store(PWA.STORE).delete(id);
    await dropCommandDraft(open, stored, "removed");
    return chain;
  }
  const removed = await pwaTransact([PWA.STORE, PWA.SNAPSHOTS], "readwrite", remove, "Не удалось убрать предложение");
  if (!removed.length) return false;
  for (const entry of removed) announceRemoved(entry);
  pwaNotifyQueueChanged(describeEntry(row));
  pwaRefreshChip();
  // Later notes of the same day were held back by it.
  void pwaFlushQueue();
  return true;
}
