import type { ResourceListKind, ResourceSnapshot } from "../../../contracts/offline-resources";
import { demand, type Guard, guard, outbox, personalScope } from "../operations/host";
import { alive, type Lifetime } from "../operations/leases";
import { idsStartingWith, type OpenTransaction } from "../outbox/database";

/** The resources' rows in the snapshot store. Each id starts with the row's sort and the scope that it belongs to. */

export interface ScopedRow extends Lifetime {
  resourceScope: string;
}

const NOT_SAVED = "Данные не сохранены на устройстве";

export const readId = (kind: ResourceListKind, path = "") => `resource-read|${personalScope()}|${kind}|${path}`;
export const fileId = (documentId = "") => `resource-file|${personalScope()}|${documentId}`;
export const folderId = (id = "") => `resource-folder|${personalScope()}|${id}`;
export const draftFilesId = (key: string) => `task-draft-files|${personalScope()}|${key}`;

export function transact<Result>(
  mode: "readonly" | "readwrite",
  work: (store: IDBObjectStore, read: OpenTransaction["read"]) => Result | Promise<Result>,
  failure?: string,
): Promise<Result> {
  const { pwaTransact, PWA } = outbox();
  return pwaTransact(PWA.SNAPSHOTS, mode, ({ store, read }) => work(store(PWA.SNAPSHOTS), read), failure);
}

export function isLive<Row extends ScopedRow>(row: Row | undefined): row is Row {
  return row !== undefined && row.resourceScope === personalScope() && alive(row);
}

export function storedRow<Row>(id: string): Promise<Row | undefined> {
  return transact("readonly", (store, read) => read<Row | undefined>(store.get(id)));
}

export async function liveRow<Row extends ScopedRow>(id: string): Promise<Row | undefined> {
  const holds = guard();
  const row = await storedRow<Row>(id);
  return holds() && isLive(row) ? row : undefined;
}

/** Newest first. */
export async function liveRows<Row extends ScopedRow>(prefix: string): Promise<Row[]> {
  const holds = guard();
  const rows = await transact("readonly", (store, read) => read<Row[]>(store.getAll(idsStartingWith(prefix))));
  return holds() ? rows.filter(isLive).sort((a, b) => b.savedAt - a.savedAt) : [];
}

export const cached = (kind: ResourceListKind, path: string) => liveRow<ResourceSnapshot>(readId(kind, path));
export const savedReads = (kind: ResourceListKind) => liveRows<ResourceSnapshot>(readId(kind));

/** Reads and replaces one row in one transaction. When `change` answers nothing, the row stays as it is. */
export async function mutate<Row extends object | undefined>(
  id: string,
  change: (old: { revision?: number } | undefined) => Row,
  holds: Guard,
): Promise<Row> {
  const changed = await transact("readwrite", async (store, read) => {
    const old = await read(store.get(id));
    demand(holds, NOT_SAVED);
    const row = change(old);
    if (row) store.put({ ...row, id });
    return row;
  });
  demand(holds);
  return changed;
}

/** From the clock, so that a row that was dropped and begun anew cannot come to the same number. */
const nextRevision = (old?: { revision?: number }) => Math.max((old?.revision ?? 0) + 1, Date.now());

/**
 * Marks a row before its request leaves, and answers the function that saves the result. That saves nothing once a
 * later request has marked the row or the row was dropped; meanwhile the old content stays usable.
 */
export async function reserve(id: string, holds: Guard): Promise<(content: object) => Promise<unknown>> {
  const { revision } = await mutate(id, (old) => ({ ...old, revision: nextRevision(old) }), holds);
  const own = { schema: 1, revision, resourceScope: personalScope() };
  return (content) => mutate(id, (old) => (old?.revision === revision ? { ...content, ...own } : undefined), holds);
}

/** Of a list's newest request. Apart from the list, which is long; under its id, so that both are dropped together. */
interface Turn {
  revision: number;
  /** The request whose reply the device holds. */
  kept?: number;
}

/** A list that only repeats the stored one renews its time no more often than this. */
const RENEWAL_GAP_MS = 30_000;
const REMEMBERED_LISTS = 4;
/** What this page has stored last of each: a live list comes every few seconds, mostly as it came before. */
const lastStored = new Map<string, { text: string; savedAt: number; revision: number }>();

/** The same for a list, of which `text` is the reply. */
export async function reserveList(id: string, holds: Guard) {
  const turnId = `${id}|turn`;
  const { revision } = await mutate(turnId, (old) => ({ ...old, revision: nextRevision(old) }), holds);
  const resourceScope = personalScope();

  return async function save<Content extends Lifetime>(text: string, content: Content): Promise<void> {
    const last = lastStored.get(id);
    const age = content.savedAt - (last?.savedAt ?? 0);
    const repeats = last?.text === text && age >= 0 && age < RENEWAL_GAP_MS;
    const isWritten = await transact("readwrite", async (store, read) => {
      const turn = await read<Turn | undefined>(store.get(turnId));
      demand(holds, NOT_SAVED);
      if (turn?.revision !== revision) return false;
      // Another tab may have stored another list since.
      if (repeats && turn.kept === last.revision && (await read(store.getKey(id))) !== undefined) return false;
      store.put({ ...content, schema: 1, revision, resourceScope, id });
      store.put({ id: turnId, revision, kept: revision });
      return true;
    });
    demand(holds);
    if (!isWritten) return;
    lastStored.delete(id);
    lastStored.set(id, { text, savedAt: content.savedAt, revision });
    const [oldest] = lastStored.keys();
    if (oldest && lastStored.size > REMEMBERED_LISTS) lastStored.delete(oldest);
  };
}
