import type { OutboxEntry } from "../../../contracts/outbox";
import { changeSameCount } from "../../../lib/domain/offline-catalogue";
import { isUnseen } from "../../../lib/net/waited-writes";
import { chainedTo, lineWithout, noteAfter } from "./bodies";
import { type OpenTransaction, transactOutbox } from "./database";
import { dropCommandDraft } from "./drafts";
import { announceRemoved, describeEntry, notifyQueueChanged } from "./events";
import { accessFence, offlineEpoch } from "./fence";
import { flushQueue } from "./flush";
import { mayRepeat } from "./may-repeat";
import { changeQueued, queuedEntries, readEntries, readStored } from "./queue";
import { formerScopeTest, isInScope } from "./rights";
import { OFFLINE, refreshChip } from "./state";

/** What a person can do about a write that failed or has not left yet. The outbox itself never drops one. */

async function makePending(entry: OutboxEntry): Promise<boolean> {
  const isChanged = await changeQueued(entry, (stored) => {
    return !OFFLINE.paused && mayRepeat(stored) && Object.assign(stored, { status: "pending", nextRetryAt: 0 });
  });
  if (isChanged) notifyQueueChanged({ kind: entry.meta.kind });
  return isChanged;
}

/**
 * Sends one failed entry again, with those that were refused together with it. False for one with a conflict, which a repeat would
 * only meet again.
 */
export async function retryEntry(entry: OutboxEntry): Promise<boolean> {
  const rows = await queuedEntries();
  const isBehind = (row: OutboxEntry, other: OutboxEntry) =>
    changeSameCount(other.body, row.body) && chainedTo(other, rows).some(({ id }) => id === row.id);
  const line = rows.filter((row) => row.status === "failed" && (isBehind(row, entry) || isBehind(entry, row)));
  const isPending = await makePending(entry);
  if (isPending) for (const row of line) await makePending(row);
  refreshChip();
  if (isPending) void flushQueue();
  return isPending;
}

export async function retryFailed(): Promise<void> {
  try {
    for (const entry of await queuedEntries()) if (entry.status === "failed") await makePending(entry);
  } catch (error) {
    // The storage status has it in the person's words.
    console.warn("[offline] failed entries were not put back", error);
  }
  refreshChip();
  void flushQueue();
}

interface Removal {
  /** Under which the row was shown. */
  actor?: string;
  epoch?: number;
  personalScope?: string;
  /** Which of those behind it go, too. */
  isMeant?: (follower: OutboxEntry) => boolean;
}

/**
 * Removes a failed entry, one that has never left, or one of former rights, and announces that. What only stood in line behind it
 * takes its place and still goes out; what names it could never be sent without it, and goes too. False when it has moved on.
 */
export async function discardRejected(
  row: OutboxEntry,
  { actor = row.actorRef, epoch = offlineEpoch(), personalScope = "", isMeant }: Removal = {},
): Promise<boolean> {
  const fence = accessFence(actor, epoch);
  if (!fence.holds() || row.actorRef !== actor) return false;
  async function remove(open: OpenTransaction): Promise<OutboxEntry[]> {
    const [stored, rows] = await Promise.all([readStored(open, row), readEntries(open)]);
    if (!stored || JSON.stringify(stored.meta) !== JSON.stringify(row.meta)) return [];
    const mayGo = ((stored.status === "failed" || isUnseen(stored)) && isInScope(stored)) || formerScopeTest()(stored);
    if (!fence.holds() || !mayGo || (personalScope && personalScope !== stored.meta.personalScope)) return [];
    const { leaving, movedUp } = lineWithout(stored, rows, isMeant);
    for (const { id } of leaving) open.store(OFFLINE.STORE).delete(id);
    for (const entry of [...movedUp, noteAfter(stored, rows) ?? []].flat()) open.store(OFFLINE.STORE).put(entry);
    await dropCommandDraft(open, stored, "removed");
    return leaving;
  }
  const removed = await transactOutbox(
    [OFFLINE.STORE, OFFLINE.SNAPSHOTS],
    "readwrite",
    remove,
    "Не удалось убрать предложение",
  );
  if (!removed.length) return false;
  for (const entry of removed) announceRemoved(entry);
  notifyQueueChanged(describeEntry(row));
  refreshChip();
  // What has moved up, or a later note of the same day, may go now.
  void flushQueue();
  return true;
}

/** Also removes the meant ones of those behind it, of which the person has read that they are saved: their next save says it again. */
export function discardWithFollowers(
  row: OutboxEntry,
  isMeant: (follower: OutboxEntry) => boolean = () => true,
): Promise<boolean> {
  return discardRejected(row, { isMeant });
}
