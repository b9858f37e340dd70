// Stays Russian: a file has one form, whoever saves it.
import { stringify } from "csv-stringify/browser/esm/sync";
import { zipSync } from "fflate";
import { fileResponse } from "../ground/files";
import { defused } from "../ground/sheets";
import type { Gallery, Photo } from "./records";

/** Numbered, because cameras repeat their names; and never a path, which an unpacker might follow. */
function entryName({ file }: Photo, place: number): string {
  return `${String(place + 1).padStart(3, "0")}-${file.name.replace(/[\p{Cc}/\\:*?"<>|]/gu, "_")}`;
}

export function archiveResponse({ title }: Gallery, photos: readonly Photo[]): Response {
  const entries = photos.map((photo, place) => [entryName(photo, place), photo.file.content]);
  // Photos are compressed already.
  const content = zipSync(Object.fromEntries(entries), { level: 0 });
  return fileResponse({ name: `${title}.zip`, type: "application/zip", content });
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
