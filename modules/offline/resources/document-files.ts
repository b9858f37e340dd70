/*
 * Keeps single documents on the device together with the manifest that describes them.
 * saveDocument reads the manifest, downloads the content, compares it with the announced size and
 * hash and stores both; it then answers through getDocumentFile, so a fresh save passes the same
 * checks as a later opening. What is handed out is a handle whose `valid` turns false when access,
 * person, lifetime or document changes, so it has to be asked again before each use.
 */
import type {
  DocumentFileManifest,
  DocumentReference,
  ResourceSnapshot,
  SavedDocumentFile,
  SavedFileHandle,
} from "../../../contracts/offline-resources";
import { onThisClock } from "../../../lib/net/server-clock";
import { asRecord, isCount } from "../../../lib/parse";
import { canRead, isPresentActor } from "../operations/host";
import { alive, lifetimeUntil } from "../operations/leases";
import { heedDenial } from "../outbox/verify";
import { ACCESS_OFF, accessGuard, isAccessOn } from "./acting";
import { isSuperseded, whileDocumentStays } from "./document-changes";
import { isDocumentId, isHash, isIntact, must } from "./forms";
import { downloadPath, fileManifestPath } from "./paths";
import { read } from "./read";
import { fileId, liveRow, liveRows, readId, reserve, storedRow } from "./rows";

/** Single documents on the device. A file is hashed when it is saved, and again whenever it is handed out. */

const idOf = (document: DocumentReference) => (typeof document === "string" ? document : document.id);

export function isFileManifest(value: unknown): value is DocumentFileManifest {
  const { id, actor, version, contentSha256, downloadUrl, sizeBytes, expiresAt } = asRecord(value);
  const isProvable = isHash(version) && isHash(contentSha256) && isCount(sizeBytes) && Number.isFinite(expiresAt);
  // The address must be the one derived from the id, so a manifest cannot point the download
  // elsewhere.
  return isDocumentId(id) && isPresentActor(actor) && isProvable && downloadUrl === downloadPath(id);
}

/** Of which the device has a copy. Its content is proven only when it is opened. */
export async function keptDocumentIds(): Promise<Set<string>> {
  return new Set((await liveRows<SavedDocumentFile>(fileId())).map(({ manifest }) => manifest.id));
}

/**
 * Null means that there is no usable copy, which a caller can answer by saving anew. A copy whose
 * content does not match its manifest throws instead.
 */
export async function getDocumentFile(document: DocumentReference): Promise<SavedFileHandle | null> {
  if (!isAccessOn()) return null;
  const id = idOf(document);
  const holds = accessGuard();
  // Made before the first read, so that a change reported during the waits already counts against
  // the handle.
  const isUnchanged = whileDocumentStays(id);
  const row = await liveRow<SavedDocumentFile>(fileId(id));
  if (!row || !(row.file instanceof Blob) || !isPresentActor(row.manifest.actor)) return null;
  const { file, manifest } = row;
  // A caller who names a version gets that one or nothing; a bare id takes whichever is saved.
  if (typeof document !== "string" && document.version && document.version !== manifest.version) return null;
  const manifestRead = await storedRow<ResourceSnapshot>(readId("documents", fileManifestPath(id)));
  if (isSuperseded(manifest.version, manifestRead) || !holds()) return null;
  must((await isIntact(file, manifest.sizeBytes, manifest.contentSha256)) && holds(), "Сохранённый файл повреждён");
  return { file, manifest, valid: () => holds() && alive(row) && isUnchanged() };
}

/** Saves the version that the server has now, whichever the caller knew. */
export async function saveDocument(document: DocumentReference): Promise<SavedFileHandle | null> {
  must(isAccessOn(), ACCESS_OFF);
  const id = idOf(document);
  must(isDocumentId(id) && canRead(), "Файл недоступен");
  const holds = accessGuard();
  const save = await reserve(fileId(id), holds);

  const answer = await read("documents", fileManifestPath(id));
  // The header marks an answer from the device, whose manifest may describe an older version.
  must(answer.ok && !answer.headers.has("X-Tarkel-Offline"), "Для сохранения новой версии нужна связь");
  const manifest: unknown = await answer.json().catch(() => null);
  must(isFileManifest(manifest) && manifest.id === id && holds(), "Версия файла не подтверждена");

  // Past the browser's cache, which could still hold the content of an earlier version under this
  // address.
  const download = await fetch(manifest.downloadUrl, { cache: "no-store" });
  heedDenial(download);
  must(download.ok && !download.redirected && holds(), "Не удалось скачать файл");
  const file = await download.blob();
  const isAsAnnounced = await isIntact(file, manifest.sizeBytes, manifest.contentSha256);
  // The document can change between manifest and download. Then size or hash differ, and nothing
  // is stored.
  must(isAsAnnounced && holds(), "Содержимое файла изменилось. Повторите сохранение");

  await save({
    type: "resource-file",
    kind: "documents",
    file,
    manifest,
    ...lifetimeUntil(onThisClock(manifest.expiresAt)),
  });
  // The manifest carries its version, so if another save has replaced the row meanwhile, the
  // answer is null and not a different version.
  return getDocumentFile(manifest);
}
