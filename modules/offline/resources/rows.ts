import type { ResourceListKind, ResourceSnapshot } from "../../../contracts/offline-resources";
import type { Reply } from "../../../contracts/reply";
import { hold, withHeld } from "../operations/held";
import { demand, type Guard, guard, outbox, personalScope } from "../operations/host";
import { alive, type Lifetime } from "../operations/leases";
import { idsStartingWith, type OpenTransaction } from "../outbox/database";
import { isKeptAlready, knownTurn, putCopy, takeTurn } from "../outbox/live-copies";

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
  options?: { writesCopies: true },
): Promise<Result> {
  const { transactOutbox, OFFLINE } = outbox();
  return transactOutbox(
    OFFLINE.SNAPSHOTS,
    mode,
    ({ store, read }) => work(store(OFFLINE.SNAPSHOTS), read),
    failure,
    options,
  );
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

const held = new Map<string, ResourceSnapshot>();

export function holdRead(row: Omit<ResourceSnapshot, "id" | "schema" | "resourceScope">): void {
  const id = readId(row.kind, row.path);
  hold(held, { ...row, id, schema: 1, resourceScope: personalScope() });
}

export const releaseRead = (kind: ResourceListKind, path: string) => held.delete(readId(kind, path));

/** What a command may stand on, newest first. */
export async function readsToActOn(kind: ResourceListKind): Promise<ResourceSnapshot[]> {
  return withHeld(held, await savedReads(kind), (row) => row.kind === kind && isLive(row));
}

/** Leaves nothing behind when the account has changed by its end. */
async function change<Result>(
  holds: Guard,
  work: (store: IDBObjectStore, read: OpenTransaction["read"]) => Promise<Result>,
  options?: { writesCopies: true },
): Promise<Result> {
  const whileAllowed = async (store: IDBObjectStore, read: OpenTransaction["read"]) => {
    const changed = await work(store, read);
    demand(holds, NOT_SAVED);
    return changed;
  };
  const result = await transact("readwrite", whileAllowed, undefined, options);
  demand(holds);
  return result;
}

/** Reads and replaces one row in one transaction. When `next` answers nothing, the row stays as it is. */
export function mutate<Row extends object | undefined>(
  id: string,
  next: (old: { revision?: number } | undefined) => Row,
  holds: Guard,
): Promise<Row> {
  return change(holds, async (store, read) => {
    const row = next(await read(store.get(id)));
    if (row) store.put({ ...row, id });
    return row;
  });
}

/**
 * Marks a row before its request leaves, and answers the function that saves the result. That saves nothing once a
 * later request has marked the row or the row was dropped; meanwhile the old content stays usable.
 */
export async function reserve(id: string, holds: Guard): Promise<(content: object) => Promise<unknown>> {
  // From the clock, so that a row that was dropped and begun anew cannot come to the same number.
  const next = (old?: { revision?: number }) => ({ ...old, revision: Math.max((old?.revision ?? 0) + 1, Date.now()) });
  const { revision } = await mutate(id, next, holds);
  const own = { schema: 1, revision, resourceScope: personalScope() };
  return (content) => mutate(id, (old) => (old?.revision === revision ? { ...content, ...own } : undefined), holds);
}

/** `reserve` for a live list. With it goes the row that says whose the lists are. */
export async function reserveList(id: string, holds: Guard) {
  const resourceScope = personalScope();
  const options = { writesCopies: true } as const;
  const turn = knownTurn(id) ?? (await change(holds, (store, read) => takeTurn(store, read, id), options));
  return async <Content extends Lifetime & { value: Reply }>(content: Content, identity: { id: string }) => {
    const copy = { ...content, schema: 1, resourceScope, id };
    if (isKeptAlready(copy, content.value)) return;
    const save = async (store: IDBObjectStore, read: OpenTransaction["read"]) => {
      await putCopy(store, read, copy, content.value, turn);
      store.put(identity);
    };
    await change(holds, save, options);
  };
}
