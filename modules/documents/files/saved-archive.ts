// Archives that the device makes of its own copies.
import { zipFile } from "../../../lib/zip";

export interface SavedEntry {
  name: string;
  file: Blob;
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
  for (const { file, valid } of files) {
    demand(valid() && isAllowed());
    contents.push(new Uint8Array(await file.arrayBuffer()));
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
