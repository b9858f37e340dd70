import type { StillCurrent } from "../../../contracts/globals/shell";
import type { OutboxEntry } from "../../../contracts/outbox";
import { isSameWrite } from "./bodies";
import { readConfirmations } from "./confirmation-rows";
import { type OpenTransaction, pwaTransact } from "./database";
import { pwaNotifyQueueChanged } from "./events";
import { pwaActorRef } from "./fence";
import { formerScopeTest, scopeTest } from "./rights";
import { keptAnew, presentStamps, stampedAnew } from "./stamps";
import { PWA } from "./state";
import { whileNobodyWrites } from "./stillness";

export const NOT_QUEUED = "Очередь не сохранена на устройстве";
const RIGHTS_CHANGED = "Права или города аккаунта изменились. Проверь данные и, если нужно, внеси запись заново";

export function oldestFirst(rows: OutboxEntry[]): OutboxEntry[] {
  return rows.sort((a, b) => a.createdAt - b.createdAt);
}

export function readEntries({ store, read }: OpenTransaction): Promise<OutboxEntry[]> {
  return read(store(PWA.STORE).getAll());
}

/** The stored row, as long as it still is this write: another tab may have delivered or removed it. */
export async function readStored(
  { store, read }: OpenTransaction,
  entry: OutboxEntry,
): Promise<OutboxEntry | undefined> {
  const stored = await read<OutboxEntry | undefined>(store(PWA.STORE).get(entry.id));
  return stored && isSameWrite(stored, entry) ? stored : undefined;
}

/** Nearly always nothing waits, and screens ask at every tick. */
let isEmpty: StillCurrent = () => false;

/** Every row, whosever it is. */
export async function pwaQueueRecords(): Promise<OutboxEntry[]> {
  if (isEmpty()) return [];
  const stands = whileNobodyWrites();
  const rows = oldestFirst(await pwaTransact(PWA.STORE, "readonly", readEntries));
  if (!rows.length) isEmpty = stands;
  return rows;
}

function pwaQueueWrite(operation: (outbox: IDBObjectStore) => unknown): Promise<void> {
  return pwaTransact(PWA.STORE, "readwrite", ({ store }) => void operation(store(PWA.STORE)), NOT_QUEUED);
}

export function pwaQueuePut(entry: OutboxEntry): Promise<void> {
  return pwaQueueWrite((outbox) => outbox.put(entry));
}

export function pwaQueueDelete(id: string): Promise<void> {
  return pwaQueueWrite((outbox) => outbox.delete(id));
}

function quarantined(row: OutboxEntry): OutboxEntry {
  const lastError = "Владелец старой записи не подтверждён. Запись сохранена для ручной сверки.";
  return { ...row, previousStatus: row.status, status: "quarantined", lastError };
}

let renewal: { stamps: string; isDone: Promise<void> } | undefined;

async function stampAll(actor: string): Promise<void> {
  const isStale = (row: OutboxEntry) => row.actorRef === actor && stampedAnew(row) !== undefined;
  if (!(await pwaQueueRecords()).some(isStale)) return;
  await pwaTransact([PWA.STORE, PWA.SNAPSHOTS], "readwrite", async (open) => {
    const [entries, confirmations] = await Promise.all([readEntries(open), readConfirmations(open, actor)]);
    if (actor !== pwaActorRef()) return;
    for (const row of entries.filter(isStale)) open.store(PWA.STORE).put(stampedAnew(row) ?? row);
    for (const row of confirmations) open.store(PWA.SNAPSHOTS).put(keptAnew(row) ?? row);
  });
}

/** Awaited before what waits is shown or sent: once for every change of the person's rights. */
export function renewStamps(): Promise<void> {
  const stamps = presentStamps();
  if (!stamps) return Promise.resolve();
  if (renewal?.stamps !== stamps) {
    const isDone = stampAll(pwaActorRef()).catch((error) => {
      renewal = undefined;
      throw error;
    });
    renewal = { stamps, isDone };
  }
  return renewal.isDone;
}

async function entriesOfActor(): Promise<OutboxEntry[]> {
  await renewStamps();
  const actor = pwaActorRef();
  const rows = (await pwaQueueRecords()).filter(({ status }) => status !== "quarantined");
  // A full device refuses the mark. That must not hold back the others, whose delivery makes room.
  for (const row of rows) if (!row.actorRef) await pwaQueuePut(quarantined(row)).catch(() => undefined);
  if (!actor || actor !== pwaActorRef()) return [];
  return rows.filter(({ actorRef }) => actorRef === actor);
}

/** The acting person's waiting and failed entries, oldest first. */
export async function pwaQueueAll(): Promise<OutboxEntry[]> {
  return (await entriesOfActor()).filter(scopeTest());
}

/**
 * What the chip counts and its dialog lists. An entry of the account's former rights is never sent, and its owner
 * must learn that, so here it reads as refused. Its row stays as it is and leaves by itself if those rights return.
 */
export async function pwaQueueForOwner(): Promise<OutboxEntry[]> {
  const entries = await entriesOfActor();
  const [isCurrent, isFormer] = [scopeTest(), formerScopeTest()];
  const refusal = { status: "failed", lastError: RIGHTS_CHANGED, conflict: { message: RIGHTS_CHANGED } } as const;
  return entries.flatMap((entry) => (isFormer(entry) ? { ...entry, ...refusal } : isCurrent(entry) ? entry : []));
}

/** The only way an entry changes: a late failure must not bring back what another tab has delivered. */
export function pwaQueueChangeExisting(entry: OutboxEntry, change: (stored: OutboxEntry) => unknown): Promise<boolean> {
  async function changeInPlace(open: OpenTransaction): Promise<boolean> {
    const stored = await readStored(open, entry);
    if (!stored || change(stored) === false) return false;
    open.store(PWA.STORE).put(stored);
    return true;
  }
  return pwaTransact(PWA.STORE, "readwrite", changeInPlace, "Очередь не обновлена на устройстве");
}

/** Changes an entry that still waits, and says so. */
export async function changeWaiting(
  entry: OutboxEntry,
  changes: (stored: OutboxEntry) => Partial<OutboxEntry>,
): Promise<boolean> {
  const isChanged = await pwaQueueChangeExisting(
    entry,
    (stored) => stored.status === "pending" && Object.assign(stored, changes(stored)),
  );
  if (isChanged) pwaNotifyQueueChanged({ kind: entry.meta.kind });
  return isChanged;
}
