import type { OperationRead } from "../../../contracts/offline-operations";
import type { Reply } from "../../../contracts/reply";
import { domain } from "../../../lib/domain/offline-catalogue";
import { globals } from "../../../lib/globals";
import { ownUrl, sortedPath } from "../../../lib/net/request";
import { onThisClock } from "../../../lib/net/server-clock";
import { isRecord } from "../../../lib/parse";
import { idsStartingWith, type OpenTransaction } from "../outbox/database";
import { isKeptAlready, putCopy } from "../outbox/live-copies";
import { whileNobodyWrites } from "../outbox/stillness";
import { hold, withHeld } from "./held";
import { canWrite, demand, type Guard, guard, outbox, personalScope, presentPerson } from "./host";
import { OPERATION_IDENTITY_ID } from "./identity";
import { alive, type Lifetime, lifetimeUntil } from "./leases";

/** The engine's rows on the device: saved reads, the identity that they were saved under, and form drafts. */

/** Invalidated copies, out of sight even before the store has deleted them. */
const hidden = new Set<string>();
const held = new Map<string, OperationRead>();
let isRevoked = false;
/** The copies that this page has begun to store, and all that were on the device before: one look serves many ticks. */
const ownCopies = new Set<string>();
let lastLook: { ids: Promise<IDBValidKey[]>; stands: Guard } | undefined;

/** What a read is known by. Nothing for another origin. */
export function pathOf(input: RequestInfo | URL): string | undefined {
  const url = ownUrl(input instanceof Request ? input.url : String(input));
  return url && sortedPath(url);
}

const readId = (path: string) => `operation-read|${personalScope()}|${path}`;
const draftId = (key: string) => `operation-draft|${personalScope()}|${key}`;

function look<Result>(ask: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
  const { transactOutbox, OFFLINE } = outbox();
  return transactOutbox(OFFLINE.SNAPSHOTS, "readonly", ({ store, read }) => read(ask(store(OFFLINE.SNAPSHOTS))));
}

async function change<Result>(
  holds: Guard,
  write: (store: IDBObjectStore, read: OpenTransaction["read"]) => Result | Promise<Result>,
  options?: { writesCopies: true },
): Promise<Result> {
  const { transactOutbox, OFFLINE } = outbox();
  const result = await transactOutbox(
    OFFLINE.SNAPSHOTS,
    "readwrite",
    async ({ store, read }) => {
      const written = await write(store(OFFLINE.SNAPSHOTS), read);
      // An error undoes what was written.
      demand(holds);
      return written;
    },
    "Не удалось сохранить раздел",
    options,
  );
  demand(holds);
  return result;
}

function announce(path: string, value: Reply | null): void {
  dispatchEvent(new CustomEvent("tarkel:offline-operation-read-updated", { detail: { path, value } }));
}

export function newRead(path: string, reply: Reply, leaseEnd: number): OperationRead {
  const area = domain(path);
  // A lesson's media have a store of their own.
  const value =
    area === "academy" && isRecord(reply.lesson) ? { ...reply, lesson: { ...reply.lesson, media: [] } } : reply;
  const scope = personalScope();
  return {
    id: readId(path),
    type: "operation-read",
    schema: 1,
    personalScope: scope,
    path,
    domain: area,
    value,
    ...lifetimeUntil(onThisClock(leaseEnd)),
  };
}

export async function keepRead(row: OperationRead, holds: Guard): Promise<void> {
  ownCopies.add(row.id);
  const { personalScope, savedAt, expiresAt } = row;
  const write = async (store: IDBObjectStore, read: OpenTransaction["read"]) => {
    const isNew = await putCopy(store, read, row, row.value);
    // Another tab may have deleted the identity alone.
    if (isNew || (await read(store.getKey(OPERATION_IDENTITY_ID))) === undefined) {
      store.put({ id: OPERATION_IDENTITY_ID, ...presentPerson(), personalScope, savedAt, expiresAt });
    }
    return isNew;
  };
  const isWritten = !isKeptAlready(row, row.value) && (await change(holds, write, { writesCopies: true }));
  hidden.delete(row.id);
  held.delete(row.id);
  isRevoked = false;
  if (isWritten) announce(row.path, row.value);
}

export const holdRead = (row: OperationRead): void => hold(held, row);

export async function invalidatePath(path: string, holds: Guard): Promise<void> {
  if (!holds()) return;
  const id = readId(path);
  hidden.add(id);
  held.delete(id);
  ownCopies.delete(id);
  await change(holds, (store) => {
    store.delete(id);
    store.delete(OPERATION_IDENTITY_ID);
  });
  globals.closeOfflineWorkspace?.();
  announce(path, null);
}

async function isKept(id: string): Promise<boolean> {
  if (ownCopies.has(id)) return true;
  if (!lastLook?.stands()) {
    const stands = whileNobodyWrites();
    const ids = look((store) => store.getAllKeys(idsStartingWith("operation-read|")));
    lastLook = { ids, stands };
    ids.catch(() => {
      lastLook = undefined;
    });
  }
  return (await lastLook.ids).includes(id);
}

/** Most reads never carry a lease, and say nothing about the ones that do. */
export async function invalidateIfKept(path: string, holds: Guard): Promise<void> {
  const id = readId(path);
  held.delete(id);
  if (await isKept(id)) await invalidatePath(path, holds);
}

/** The live copies at the paths that are wanted. Keys come first: the store also holds whole days and files. */
export async function savedReads(isWanted: (path: string) => boolean): Promise<OperationRead[]> {
  const holds = guard();
  if (!holds() || isRevoked) return [];
  const prefix = readId("");
  const { transactOutbox, OFFLINE } = outbox();
  const rows = await transactOutbox(OFFLINE.SNAPSHOTS, "readonly", async ({ store, read }) => {
    const snapshots = store(OFFLINE.SNAPSHOTS);
    const ids = await read(snapshots.getAllKeys(IDBKeyRange.bound(prefix, `${prefix}\uffff`)));
    const wanted = ids.filter((id) => isWanted(String(id).slice(prefix.length)));
    return Promise.all(wanted.map((id) => read<OperationRead>(snapshots.get(id))));
  });
  return holds() && !isRevoked ? rows.filter((row) => alive(row) && !hidden.has(row.id)) : [];
}

/** What a command may stand on, newest first. */
export async function sources(isWanted: (path: string) => boolean): Promise<OperationRead[]> {
  const saved = await savedReads(isWanted);
  const scope = personalScope();
  return withHeld(held, saved, (row) => row.personalScope === scope && isWanted(row.path));
}

/** The copies stay in the store, out of sight until the server grants a lease again. */
export function revoke(): Promise<void> {
  isRevoked = true;
  held.clear();
  return change(
    () => true,
    (store) => void store.delete(OPERATION_IDENTITY_ID),
  );
}

export async function saveDraft(key: string, value: unknown, expiresAt: number): Promise<void> {
  if (!canWrite() || !Number.isFinite(expiresAt) || expiresAt <= Date.now()) {
    throw new Error("Срок сохранённого доступа истёк. Форма остаётся открытой");
  }
  const row = {
    id: draftId(key),
    type: "operation-draft",
    personalScope: personalScope(),
    value: structuredClone(value),
  };
  await change(guard(), (store) => store.put({ ...row, ...lifetimeUntil(expiresAt) }));
}

export async function getDraft(key: string): Promise<unknown> {
  const holds = guard();
  if (!holds()) return null;
  const id = draftId(key);
  const row = await look<(Lifetime & { value: unknown }) | undefined>((store) => store.get(id));
  return row && holds() && alive(row) ? row.value : null;
}
