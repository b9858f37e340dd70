// What leaves the drive as files: one, a folder, or a choice of them.
import type { FileManifestReply, FolderManifestReply } from "../../contracts/documents";
import { sumOf } from "../../lib/domain/money";
import { distinctNames, safeFileName } from "../../lib/zip";
import type { Call } from "../ground/call";
import { fileResponse, MEGABYTE, zipResponse } from "../ground/files";
import { Refusal } from "../ground/http";
import { documentLeaseOf } from "../ground/offline/leases";
import { digestOf } from "../ground/offline/receipts";
import {
  cityCode,
  driveOf,
  type Folder,
  type FoundDocument,
  type FoundFolder,
  mayRead,
  type StoredDocument,
  versionOf,
} from "./records";

/** What a device keeps of one folder. */
const MOST_ENTRIES = 500;
/**
 * Counted over the file contents before zipping. The comparison is strict, so a folder of exactly
 * this size still passes.
 */
const MOST_BYTES = 150 * MEGABYTE;

/** A recording would play in our name's page as well, but the drive opens only what people read. */
const IS_SHOWN = /^(image|application|text)\//;

/** Old files are often in the Cyrillic code page of Windows, and without a word of the encoding a browser guesses. */
function plainTextType(content: Uint8Array): string {
  // The fatal option makes decode throw on malformed bytes. Without it they would turn into
  // replacement characters and the catch would never be reached. Pure ASCII is valid UTF-8 and so
  // takes the first return.
  try {
    new TextDecoder("utf-8", { fatal: true }).decode(content);
    return "text/plain; charset=utf-8";
  } catch {
    return "text/plain; charset=windows-1251";
  }
}

export function viewResponse({ record }: FoundDocument): Response {
  const { name, type, content } = record;
  // Only the exact type text/plain gets a charset worked out from its bytes. Every other type is
  // passed on as stored.
  const shownAs = type === "text/plain" ? plainTextType(content) : type;
  // The test runs on the stored type, so video/mp4, for one, matches none of the three prefixes
  // and is sent as a download.
  return fileResponse({ name, type: shownAs, content }, { download: !IS_SHOWN.test(type) });
}

export function downloadResponse({ record }: FoundDocument): Response {
  return fileResponse(record, { download: true });
}

interface Tree {
  directories: string[];
  files: { path: string; record: StoredDocument }[];
}

/** Paths that can be unpacked anywhere. Each parent stands before what it holds. */
function treeOf(call: Call, { id }: Folder, above = ""): Tree {
  const { documents, folders } = driveOf(call.world);
  // One namer serves one folder level, so equal names are told apart among siblings only.
  // Subfolders and files draw on the same namer, so a file cannot take the path of a folder beside
  // it.
  const free = distinctNames();
  const pathIn = (name: string) => above + free(safeFileName(name));
  const tree: Tree = { directories: [], files: [] };
  for (const folder of folders.filter(({ parentId }) => parentId === id)) {
    // The trailing slash marks a directory entry in a zip and is also the prefix for everything
    // inside.
    const path = `${pathIn(folder.name)}/`;
    // The recursion returns full paths, because the prefix is handed down. The parent's path is
    // pushed before them below.
    const inside = treeOf(call, folder, path);
    tree.directories.push(path, ...inside.directories);
    tree.files.push(...inside.files);
  }
  for (const record of documents) {
    // The right to read is checked before pathIn is called, so a file that is left out uses up no
    // name and causes no "(2)" on another.
    if (record.folderId === id && mayRead(call.account, record)) tree.files.push({ path: pathIn(record.name), record });
  }
  return tree;
}

const archiveName = ({ name }: Folder) => `${safeFileName(name)}.zip`;

export function folderArchive(call: Call, { record }: FoundFolder): Promise<Response> {
  const { directories, files } = treeOf(call, record);
  const entries = files.map((file) => ({ name: file.path, content: file.record.content }));
  // Directories go in as entries without content, so an empty folder is still there after
  // unpacking. The folder itself is not a path in the archive, only its name.
  return zipResponse(archiveName(record), [...directories.map((name) => ({ name })), ...entries]);
}

/**
 * All files land at the top level, whatever folders they came from, so one namer covers the whole
 * choice. There is no call here to check rights with: the caller must pass only records that may
 * be handed out.
 */
export function selectionArchive(records: readonly StoredDocument[]): Promise<Response> {
  const free = distinctNames();
  return zipResponse(
    "documents.zip",
    records.map(({ name, content }) => ({ name: free(safeFileName(name)), content })),
  );
}

function factsOf(call: Call, record: StoredDocument) {
  const { actor, expiresAt } = documentLeaseOf(call);
  const { id, name, sha256, content, type, city } = record;
  return {
    id,
    name,
    version: versionOf(record),
    contentSha256: sha256,
    sizeBytes: content.length,
    mime: type,
    city: cityCode(city),
    downloadUrl: `/api/documents/${id}/download`,
    actor,
    expiresAt,
  };
}

export function fileManifest(call: Call, { record }: FoundDocument): FileManifestReply {
  return { ok: true, offlineProtocol: 1, ...factsOf(call, record) };
}

export function folderManifest(call: Call, { record, city }: FoundFolder): FolderManifestReply {
  const { directories, files } = treeOf(call, record);
  const totalBytes = sumOf(files, (file) => file.record.content.length);
  // The larger of the two counts is tested, so 500 files in 500 directories pass, while 501 of
  // either are refused. This comes before the facts and the digest are worked out.
  if (Math.max(files.length, directories.length) > MOST_ENTRIES || totalBytes > MOST_BYTES)
    throw new Refusal(422, "Папка слишком большая: на устройство помещается до 500 файлов и 150 МБ");
  const { actor, expiresAt } = documentLeaseOf(call);
  // Each file's path and version go into the folder's version below, together with the archive
  // name and the directories. Adding, renaming or moving something inside therefore changes it,
  // while a new lease expiry does not.
  const listed = files.map((file) => ({ ...factsOf(call, file.record), path: file.path }));
  return {
    ok: true,
    offlineProtocol: 1,
    complete: true,
    id: record.id,
    actor,
    expiresAt,
    version: digestOf([archiveName(record), directories, listed.map(({ path, version }) => [path, version])]),
    city: cityCode(city),
    name: archiveName(record),
    directories,
    files: listed,
    fileCount: files.length,
    totalBytes,
  };
}
