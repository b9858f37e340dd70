// Stays Russian: a file has one form, whoever saves it.
import { stringify } from "csv-stringify/browser/esm/sync";
import { safeFileName } from "../../lib/zip";
import { fileResponse, zipResponse } from "../ground/files";
import { defused } from "../ground/sheets";
import type { Gallery, Photo } from "./records";

/** Numbered, because cameras repeat their names; and never a path, which an unpacker might follow. */
function entryName({ file }: Photo, place: number): string {
  return `${String(place + 1).padStart(3, "0")}-${safeFileName(file.name)}`;
}

export function archiveResponse({ title }: Gallery, photos: readonly Photo[]): Promise<Response> {
  const entries = photos.map((photo, place) => ({ name: entryName(photo, place), content: photo.file.content }));
  return zipResponse(`${title}.zip`, entries);
}

export function namesResponse({ title }: Gallery, photos: readonly Photo[]): Response {
  const rows = [["Файл"], ...photos.map(({ file }) => [defused(file.name)])];
  const text = stringify(rows, { bom: true, delimiter: ";", record_delimiter: "windows", quoted_match: /[\r\n,\t]/ });
  return fileResponse({
    name: `${title}.csv`,
    type: "text/csv; charset=utf-8",
    content: new TextEncoder().encode(text),
  });
}
