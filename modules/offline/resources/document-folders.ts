/*
 * Keeps a folder manifest on the device and hands it out only together with the files it names.
 * Saving and opening share one check, which reads the row and the saved manifest read of each
 * file, compares them with the folder's entry and hashes the bytes. The files must therefore be
 * saved before their folder. The view that comes back carries a valid() to be asked again later,
 * since access, folders, documents and leases may change while it is open.
 */
import type {
  DocumentFolderManifest,
  FolderManifestFile,
  ResourceSnapshot,
  SavedDocumentFile,
  SavedFolderView,
} from "../../../contracts/offline-resources";
import { onThisClock, serverNow } from "../../../lib/net/server-clock";
import { demand, type Guard, isPresentActor, personalScope } from "../operations/host";
import { alive, lifetimeUntil } from "../operations/leases";
import { ACCESS_OFF, accessGuard, isAccessOn } from "./acting";
import { isSuperseded, whileDocumentStays, whileFoldersStay } from "./document-changes";
import { folderManifest } from "./folder-manifest";
import { isDocumentId, isIntact, must } from "./forms";
import { fileManifestPath, folderManifestPath } from "./paths";
import { fileId, folderId, isLive, liveRow, liveRows, readId, type ScopedRow, storedRow, transact } from "./rows";

/** A saved folder is a manifest over files that are all on the device at its versions. Never a part of one. */

interface SavedDocumentFolder extends ScopedRow {
  manifest: DocumentFolderManifest;
}

const CHANGED = "Аккаунт или папка изменились";
const NOT_SAVED = "Полная папка не сохранена";

const manifestReadId = (id: string) => readId("documents", folderManifestPath(id));

/**
 * Version, hash and size must all match the folder's entry, and the copy must belong to the
 * present actor. A newer copy of the same document is refused just like an older one.
 */
function isCopyOf(item: FolderManifestFile, row: SavedDocumentFile | undefined): row is SavedDocumentFile {
  if (!isLive(row) || !(row.file instanceof Blob)) return false;
  const { actor, version, contentSha256 } = row.manifest;
  const isSameContent = contentSha256 === item.contentSha256 && row.file.size === item.sizeBytes;
  return isPresentActor(actor) && version === item.version && isSameContent;
}

async function documentFolderMembers({ files }: DocumentFolderManifest, valid: Guard) {
  const stored = await transact(
    "readonly",
    (store, read) => {
      const rowsOf = (item: FolderManifestFile) =>
        Promise.all([
          item,
          read<SavedDocumentFile | undefined>(store.get(fileId(item.id))),
          read<ResourceSnapshot | undefined>(store.get(readId("documents", fileManifestPath(item.id)))),
        ]);
      return Promise.all(files.map(rowsOf));
    },
    "Не удалось проверить файлы папки",
  );
  demand(valid, CHANGED);
  const members: SavedFolderView["files"] = [];
  for (const [item, row, manifestRead] of stored) {
    // Taken before the hashing below, so that a change to this document during that wait already
    // counts.
    const isUnchanged = whileDocumentStays(item.id);
    must(
      isCopyOf(item, row) && !isSuperseded(item.version, manifestRead),
      "Один из файлов папки не сохранён или изменился",
    );
    const isWhole = await isIntact(row.file, item.sizeBytes, item.contentSha256);
    // valid() is asked after the hashing, because access or the folder may have changed while the
    // bytes were read.
    must(isWhole && valid(), "Файл папки повреждён или доступ изменился");
    members.push({ row, item, valid: () => valid() && alive(row) && isUnchanged() });
  }
  return members;
}

export async function getSavedDocumentFolder(id: string): Promise<SavedFolderView | null> {
  if (!isAccessOn() || !isDocumentId(id)) return null;
  // Both watches start before the first await; a change during the reads below then makes
  // isCurrent() false.
  const [holds, isUnchanged] = [accessGuard(), whileFoldersStay()];
  const row = await liveRow<SavedDocumentFolder>(folderId(id));
  if (!row) return null;
  const manifest = folderManifest(row.manifest);
  const isCurrent = () => holds() && isUnchanged() && alive(row);
  if (isSuperseded(manifest.version, await storedRow(manifestReadId(id))) || !isCurrent()) return null;
  // A missing, outdated or damaged member throws here, while a folder row that is absent or
  // superseded gives null above.
  const files = await documentFolderMembers(manifest, isCurrent);
  return { manifest, files, valid: () => isCurrent() && files.every((member) => member.valid()) };
}

export async function saveDocumentFolderSnapshot(given: unknown): Promise<SavedFolderView | null> {
  must(isAccessOn(), ACCESS_OFF);
  const manifest = folderManifest(given);
  const [holds, isUnchanged] = [accessGuard(), whileFoldersStay()];
  // No row exists yet whose lease could be asked, so the manifest's own end is compared with the
  // server's time.
  const isCurrent = () => holds() && isUnchanged() && manifest.expiresAt > serverNow();
  const members = await documentFolderMembers(manifest, isCurrent);
  await transact(
    "readwrite",
    async (store, read) => {
      // Hashing took time: a file may have been saved anew meanwhile, also by another tab.
      for (const { row, item, valid } of members) {
        const present = await read<Partial<SavedDocumentFile> | undefined>(store.get(row.id));
        must(present?.revision === row.revision && present.manifest?.version === item.version && valid(), NOT_SAVED);
      }
      const manifestRead = await read<ResourceSnapshot | undefined>(store.get(manifestReadId(manifest.id)));
      must(isCurrent() && !isSuperseded(manifest.version, manifestRead), NOT_SAVED);
      const row = { id: folderId(manifest.id), type: "resource-folder", schema: 1, kind: "documents", manifest };
      // The manifest ends by the server's clock, so its end is converted to this device's clock
      // before the row gets its lifetime.
      store.put({ ...row, resourceScope: personalScope(), ...lifetimeUntil(onThisClock(manifest.expiresAt)) });
    },
    NOT_SAVED,
  );
  demand(isCurrent, CHANGED);
  // Opening the stored row hashes the files once more, and gives a view that also follows the
  // lease of that row.
  return getSavedDocumentFolder(manifest.id);
}

/**
 * Reads manifests without looking at their files, so a folder listed here may still be refused
 * when it is opened.
 */
export async function listDocumentFolders(): Promise<DocumentFolderManifest[]> {
  const rows = await liveRows<SavedDocumentFolder>(folderId());
  return rows.map(({ manifest }) => manifest).filter(({ actor }) => isPresentActor(actor));
}
