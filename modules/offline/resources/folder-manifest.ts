/*
 * Turns an unknown value into a checked folder manifest or throws a refusal. The checks go from
 * the outside in: the shape of the folder, the tree of its paths, each file and finally the sum of
 * bytes. The order matters, because the later steps rely on the lists and fields that the earlier
 * ones have proven.
 */
import type { DocumentFolderManifest, FolderManifestFile } from "../../../contracts/offline-resources";
import { isLeaseEnd } from "../../../lib/net/server-clock";
import { asRecord } from "../../../lib/parse";
import { actor, isPresentActor } from "../operations/host";
import { isFileManifest } from "./document-files";
import { fits, isDocumentId, isHash, MEBIBYTE, must } from "./forms";

/** A folder's paths end up in an archive on somebody's disk, so none of them may lead outside it or collide. */

const MOST_ENTRIES = 500;
const MOST_BYTES = 150 * MEBIBYTE;
const LONGEST_PATH_BYTES = 65_535;

const isShortList = (value: unknown): value is unknown[] => Array.isArray(value) && value.length <= MOST_ENTRIES;
const hasControlCharacter = (text: string) => [...text].some((character) => character < " ");

/**
 * An empty city passes, and so does any city when the actor has no list of cities; otherwise the
 * city must be on that list. fileCount must equal the number of files, so a shortened list is
 * refused.
 */
function isWholeFolder(value: unknown): value is DocumentFolderManifest {
  const folder = asRecord(value);
  const { city, name, files } = folder;
  return (
    folder.ok === true &&
    folder.offlineProtocol === 1 &&
    folder.complete === true &&
    isDocumentId(folder.id) &&
    isHash(folder.version) &&
    isPresentActor(folder.actor) &&
    typeof city === "string" &&
    (city === "" || (actor().cities?.includes(city) ?? true)) &&
    isLeaseEnd(folder.expiresAt) &&
    fits(/^[^/\\]*\.zip$/, name) &&
    !hasControlCharacter(name) &&
    isShortList(files) &&
    folder.fileCount === files.length &&
    isShortList(folder.directories)
  );
}

function partsOf(path: unknown, isDirectory: boolean): string[] {
  const refusal = "Некорректный путь папки";
  must(fits(/^[^\\<>:"|?*\x7f]+$/, path) && !hasControlCharacter(path), refusal);
  // One closing slash is dropped before the split: "a/b/" gives "a" and "b". "/x" and "a//b" leave
  // an empty part and are refused, as is "a/../x".
  const parts = path.replace(/\/$/, "").split("/");
  const isPlain = parts.every((part) => !["", ".", ".."].includes(part));
  // The length is measured in UTF-8 bytes, not characters; a Cyrillic letter takes two.
  must(isPlain && path.endsWith("/") === isDirectory && new Blob([path]).size <= LONGEST_PATH_BYTES, refusal);
  return parts;
}

function demandSoundTree({ directories, files }: DocumentFolderManifest): void {
  const taken = new Set<string>();
  function take(parts: string[]): void {
    // Lower case makes "Папка" and "ПАПКА" one name, which would collide on a disk that ignores
    // case.
    const name = parts.join("/").toLowerCase();
    must(!taken.has(name), "Повторяющийся путь папки");
    taken.add(name);
    // A nested path needs its parent in the list: "a/b/c.pdf" asks for "a/b/", which in turn asks
    // for "a/". The order of the list does not matter, but the parent's spelling must match
    // exactly.
    must(parts.length === 1 || directories.includes(`${parts.slice(0, -1).join("/")}/`), "Структура папки неполна");
  }
  for (const path of directories) take(partsOf(path, true));
  for (const file of files) take(partsOf(asRecord(file).path, false));
}

function isMemberOf({ city, expiresAt }: DocumentFolderManifest, file: FolderManifestFile): boolean {
  const isInPlace = typeof file.mime === "string" && (!file.city || file.city === city);
  // No file may end before its folder, or the folder would outlive a part of itself.
  return isInPlace && isFileManifest(file) && file.expiresAt >= expiresAt;
}

/** A checked copy, or the refusal. */
export function folderManifest(value: unknown): DocumentFolderManifest {
  must(isWholeFolder(value), "Полная папка или исходный доступ не подтверждены");
  demandSoundTree(value);
  const { files, totalBytes } = value;
  const areDistinct = new Set(files.map(({ id }) => id)).size === files.length;
  must(areDistinct && files.every((file) => isMemberOf(value, file)), "Исходный файл папки не подтверждён");
  const bytes = files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
  must(bytes === totalBytes && bytes <= MOST_BYTES, "Полная папка превышает лимит или сохранена частично");
  // The caller gets its own copy, so later changes to the given object cannot undo the checks.
  return structuredClone(value);
}
