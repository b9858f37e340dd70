/*
 * Removes saved document lists and files once the server reports a change, and ends handles that
 * were given out before. Two counters in memory do the latter, one per document and one for all
 * folders: a guard remembers the count at its making and turns false when it differs. noticeGone
 * and noticeVersion translate a server's answer into such an invalidation.
 */
import type { ResourceSnapshot } from "../../../contracts/offline-resources";
import type { Reply } from "../../../contracts/reply";
import { domain } from "../../../lib/domain/offline-catalogue";
import { demand, type Guard, guard, personalScope } from "../operations/host";
import { idInPath } from "../outbox/bodies";
import { idsStartingWith } from "../outbox/database";
import { isDocumentId, isHash, must } from "./forms";
import { fileId, folderId, readId, storedRow, transact } from "./rows";

/** What happens to saved documents when the server reports a change. The counters reach handles already given out. */

const GONE_STATUSES = [400, 404, 409, 410];

const documentVersions = new Map<string, number>();
let documentFolderEpoch = 0;

function countChange(id: string): void {
  documentVersions.set(id, (documentVersions.get(id) ?? 0) + 1);
}

export function whileDocumentStays(id: string): Guard {
  // Undefined until the first change, which compares equal to itself. The first change sets 1, and
  // every guard made before it turns false.
  const seen = documentVersions.get(id);
  return () => seen === documentVersions.get(id);
}

export function whileFoldersStay(): Guard {
  const seen = documentFolderEpoch;
  return () => seen === documentFolderEpoch;
}

/** Whether the manifest that was read last names another version than this one. */
export function isSuperseded(version: string, manifestRead: Partial<ResourceSnapshot> | undefined): boolean {
  // With no manifest read, the version is compared with itself, so a lack of news does not count
  // as a newer version.
  return (manifestRead?.value?.version ?? version) !== version;
}

export async function invalidateDocumentFolders(valid: Guard = guard()): Promise<void> {
  if (!valid()) return;
  // Raised before the deletion, so that handles end even if the transaction fails.
  documentFolderEpoch += 1;
  const failure = "Не удалось обновить сохранённые папки";
  function drop(store: IDBObjectStore): void {
    // Asked again inside the transaction, because the account may have changed while it was being
    // opened.
    demand(valid, failure);
    store.delete(idsStartingWith(folderId()));
  }
  await transact("readwrite", drop, failure);
}

/** Every list goes with the document, so that none can offer it again. The files of other documents stay. */
export async function invalidateDocument(id: string): Promise<void> {
  must(isDocumentId(id), "Не подтверждён документ");
  const holds = guard();
  countChange(id);
  if (holds()) documentFolderEpoch += 1;
  const failure = "Не удалось обновить кеш документов";
  const operationReads = `operation-read|${personalScope()}|`;
  await transact(
    "readwrite",
    async (store, read) => {
      // The kind cannot be told from this prefix, as reads of other kinds share it. So the keys
      // are listed, and the rest of each is sorted by domain.
      const keys = (await read(store.getAllKeys(idsStartingWith(operationReads)))).map(String);
      demand(holds, failure);
      for (const key of keys) if (domain(key.slice(operationReads.length)) === "documents") store.delete(key);
      for (const prefix of [readId("documents"), folderId(), fileId(id)]) store.delete(idsStartingWith(prefix));
    },
    failure,
  );
  const detail = { kind: "documents", documentId: id };
  if (holds()) dispatchEvent(new CustomEvent("tarkel:offline-resource-updated", { detail }));
}

const isFolderPath = (path: string) => path.startsWith("/api/document-folders/");

export async function noticeGone(path: string, status: number): Promise<void> {
  if (!GONE_STATUSES.includes(status) || !isDocumentId(idInPath(path))) return;
  await (isFolderPath(path) ? invalidateDocumentFolders() : invalidateDocument(idInPath(path)));
}

export async function noticeVersion(path: string, { id, version }: Reply, holds: Guard): Promise<void> {
  if (!isHash(version) || !isDocumentId(id)) return;
  const saved = await storedRow<{ manifest?: { version: string } }>(isFolderPath(path) ? folderId(id) : fileId(id));
  // Without a saved copy there is nothing to outdate, and the same version is no change.
  if (!saved?.manifest || saved.manifest.version === version || !holds()) return;
  // The old file stays stored; the count only ends the handles to it. A folder has no count of its
  // own, and the epoch covers it.
  if (!isFolderPath(path)) countChange(id);
  await invalidateDocumentFolders(holds);
}
