import type { StillCurrent } from "../../../contracts/globals/shell";
import type { OutboxEntry } from "../../../contracts/outbox";
import { isSameWrite, oldestFirst } from "./bodies";
import { isConfirmedHere, readConfirmations } from "./confirmation-rows";
import { type OpenTransaction, transactOutbox } from "./database";
import { notifyQueueChanged } from "./events";
import { actingRef } from "./fence";
import { formerScopeTest, scopeTest } from "./rights";
import { keptAnew, presentStamps, stampedAnew } from "./stamps";
import { OFFLINE } from "./state";
import { whileNobodyWrites } from "./stillness";

export const NOT_QUEUED = "Очередь не сохранена на устройстве";
const RIGHTS_CHANGED = "Права или города аккаунта изменились. Проверь данные и, если нужно, внеси запись заново";

export async function readEntries({ store, read }: OpenTransaction): Promise<OutboxEntry[]> {
  const rows = await read<OutboxEntry[]>(store(OFFLINE.STORE).getAll());
  return rows.filter((row) => !isConfirmedHere(row));
}

/** The stored row, as long as it still is this write: another tab may have delivered or removed it. */
export async function readStored(
  { store, read }: OpenTransaction,
  entry: OutboxEntry,
): Promise<OutboxEntry | undefined> {
  const stored = await read<OutboxEntry | undefined>(store(OFFLINE.STORE).get(entry.id));
  return stored && !isConfirmedHere(stored) && isSameWrite(stored, entry) ? stored : undefined;
}

/** Nearly always nothing waits, and screens ask at every tick. */
let isEmpty: StillCurrent = () => false;

/** Every row, whosever it is. */
export async function queueRecords(): Promise<OutboxEntry[]> {
  if (isEmpty()) return [];
  const stands = whileNobodyWrites();
  const rows = oldestFirst(await transactOutbox(OFFLINE.STORE, "readonly", readEntries));
  if (!rows.length) isEmpty = stands;
  return rows;
}

function writeQueue(operation: (outbox: IDBObjectStore) => unknown): Promise<void> {
  return transactOutbox(OFFLINE.STORE, "readwrite", ({ store }) => void operation(store(OFFLINE.STORE)), NOT_QUEUED);
}

export function putQueued(entry: OutboxEntry): Promise<void> {
  return writeQueue((outbox) => outbox.put(entry));
}

export function deleteQueued(id: string): Promise<void> {
  return writeQueue((outbox) => outbox.delete(id));
}

function quarantined(row: OutboxEntry): OutboxEntry {
  const lastError = "Владелец старой записи не подтверждён. Запись сохранена для ручной сверки.";
  return { ...row, previousStatus: row.status, status: "quarantined", lastError };
}

let renewal: { stamps: string; isDone: Promise<void> } | undefined;

async function stampAll(actor: string): Promise<void> {
  const isStale = (row: OutboxEntry) => row.actorRef === actor && stampedAnew(row) !== undefined;
  if (!(await queueRecords()).some(isStale)) return;
  await transactOutbox([OFFLINE.STORE, OFFLINE.SNAPSHOTS], "readwrite", async (open) => {
    const [entries, confirmations] = await Promise.all([readEntries(open), readConfirmations(open, actor)]);
    if (actor !== actingRef()) return;
    for (const row of entries.filter(isStale)) open.store(OFFLINE.STORE).put(stampedAnew(row) ?? row);
    for (const row of confirmations) open.store(OFFLINE.SNAPSHOTS).put(keptAnew(row) ?? row);
  });
}

/** Awaited before what waits is shown or sent: once for every change of the person's rights. */
export function renewStamps(): Promise<void> {
  const stamps = presentStamps();
  if (!stamps) return Promise.resolve();
  if (renewal?.stamps !== stamps) {
    const isDone = stampAll(actingRef()).catch((error) => {
      renewal = undefined;
      throw error;
    });
    renewal = { stamps, isDone };
  }
  return renewal.isDone;
}

async function entriesOfActor(): Promise<OutboxEntry[]> {
  await renewStamps();
  const actor = actingRef();
  const rows = (await queueRecords()).filter(({ status }) => status !== "quarantined");
  // A full device refuses the mark. That must not hold back the others, whose delivery makes room.
  for (const row of rows) if (!row.actorRef) await putQueued(quarantined(row)).catch(() => undefined);
  if (!actor || actor !== actingRef()) return [];
  return rows.filter(({ actorRef }) => actorRef === actor);
}

/** The acting person's waiting and failed entries, oldest first. */
export async function queuedEntries(): Promise<OutboxEntry[]> {
  return (await entriesOfActor()).filter(scopeTest());
}

/**
 * What the chip counts and its dialog lists. An entry of the account's former rights is never sent, and its owner
 * must learn that, so here it reads as refused. Its row stays as it is and leaves by itself if those rights return.
 */
export async function shownEntries(): Promise<OutboxEntry[]> {
  const entries = await entriesOfActor();
  const [isCurrent, isFormer] = [scopeTest(), formerScopeTest()];
  const refusal = { status: "failed", lastError: RIGHTS_CHANGED, conflict: { message: RIGHTS_CHANGED } } as const;
  return entries.flatMap((entry) => (isFormer(entry) ? { ...entry, ...refusal } : isCurrent(entry) ? entry : []));
}

/** The only way an entry changes: a late failure must not bring back what another tab has delivered. */
export function changeQueued(entry: OutboxEntry, change: (stored: OutboxEntry) => unknown): Promise<boolean> {
  async function changeInPlace(open: OpenTransaction): Promise<boolean> {
    const stored = await readStored(open, entry);
    if (!stored || change(stored) === false) return false;
    open.store(OFFLINE.STORE).put(stored);
    return true;
  }
  return transactOutbox(OFFLINE.STORE, "readwrite", changeInPlace, "Очередь не обновлена на устройстве");
}

/** Changes an entry that still waits, and says so. */
export async function changeWaiting(
  entry: OutboxEntry,
  changes: (stored: OutboxEntry) => Partial<OutboxEntry>,
): Promise<boolean> {
  const isChanged = await changeQueued(
    entry,
    (stored) => stored.status === "pending" && Object.assign(stored, changes(stored)),
  );
  if (isChanged) notifyQueueChanged({ kind: entry.meta.kind });
  return isChanged;
}
