// Archives that the device makes of its own copies.
import type { SavedFolderView } from "../../../contracts/offline-resources";
import { sha256Hex } from "../../canonical-json";
import { zipFile } from "../../zip";

export interface SavedEntry {
  name: string;
  file: Blob;
  /** The copy's known hash, where there is one. */
  sha256?: string;
  /** False once the copy has expired, or the document or the account has changed. */
  valid(): boolean;
}

const EXPIRED = "Оффлайн-доступ истёк. Архив не создан";

export async function savedArchive(
  directories: readonly string[],
  files: readonly SavedEntry[],
  isAllowed: () => boolean = () => true,
): Promise<Blob> {
  const demand = (holds: boolean) => {
    if (!holds) throw new Error(EXPIRED);
  };
  const contents: Uint8Array<ArrayBuffer>[] = [];
  for (const { file, sha256, valid } of files) {
    demand(valid() && isAllowed());
    const content = new Uint8Array(await file.arrayBuffer());
    if (sha256 && (await sha256Hex(content)) !== sha256) throw new Error("Содержимое папки изменилось");
    contents.push(content);
  }
  function* entries() {
    for (const name of directories) yield { name };
    for (const [index, { name, valid }] of files.entries()) {
      demand(valid() && isAllowed());
      yield { name, content: contents[index] };
    }
    demand(files.every(({ valid }) => valid()) && isAllowed());
  }
  return zipFile(entries());
}

/** A saved folder whole, with its tree. */
export function folderArchive({ manifest, files, valid }: SavedFolderView): Promise<Blob> {
  const entries = files.map((member) => ({
    name: member.item.path,
    file: member.row.file,
    sha256: member.item.contentSha256,
    valid: member.valid,
  }));
  return savedArchive(manifest.directories, entries, valid);
}
