// Files that people upload. A file hangs on its record and has no address of its own, so it is served only by a route
// that has found that record and tested the rights to it.
import contentDisposition from "content-disposition";
import { sha256Hex } from "../../lib/canonical-json";
import { asRecord, asText } from "../../lib/parse";
import { type ZipEntry, zipFile } from "../../lib/zip";
import { fromBase64 } from "./bytes";
import { readText } from "./fields";
import { Refusal } from "./http";
import { newId } from "./records";
import type { World } from "./world";

export const MEGABYTE = 1024 * 1024;
export const PICTURE_TYPES = ["image/png", "image/jpeg", "image/webp"];

/** Anything else, SVG and HTML above all, could run a script in our name: it is only ever downloaded. */
const SHOWN_IN_PLACE = /^(image\/(a?png|jpeg|webp|gif|avif)$|application\/pdf$|audio\/|text\/plain(;|$))/;
const UNKNOWN_TYPE = "application/octet-stream";

export interface Upload {
  name: string;
  /** What the first bytes say. The sender's word is not asked. */
  type: string;
  content: Uint8Array<ArrayBuffer>;
  sha256: string;
}

export interface StoredFile extends Upload {
  id: string;
  storedAt: number;
}

interface UploadRules {
  maxBytes: number;
  /** Without it any file is taken. */
  only?: { types: readonly string[]; refusal: string };
}

async function typeOf(content: Uint8Array): Promise<string> {
  const { fileTypeFromBuffer } = await import("file-type");
  const found = await fileTypeFromBuffer(content).catch(() => undefined);
  return found?.mime ?? UNKNOWN_TYPE;
}

/** Hidden marks turn letters around: a program that ends in "gpj.exe" would look like a picture. */
const withoutMarks = (name: string) => name.replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, "");

/** For a write's `prepare`. `data` is base 64, bare or in a "data:" address, or the file of a posted form. */
export async function readUpload(name: unknown, data: unknown, { maxBytes, only }: UploadRules): Promise<Upload> {
  const content =
    data instanceof File
      ? new Uint8Array(await data.arrayBuffer())
      : fromBase64(asText(data).replace(/^data:[^,]*;base64,/, ""));
  if (!content?.length) throw new Refusal(422, only?.refusal ?? "Файл пуст или повреждён");
  if (content.length > maxBytes) throw new Refusal(413, "Файл слишком большой");
  const type = await typeOf(content);
  if (only && !only.types.includes(type)) throw new Refusal(422, only.refusal);
  return { name: withoutMarks(readText(name, "Имя файла", 255)), type, content, sha256: await sha256Hex(content) };
}

const PROOF = {
  maxBytes: 20 * MEGABYTE,
  only: { types: ["image/png", "image/jpeg", "application/pdf"], refusal: "Можно прикрепить PNG, JPEG или PDF" },
};

/** What somebody shows for their reason or decision. */
export async function readProof(sent: unknown): Promise<Upload | undefined> {
  const { name, data } = asRecord(sent);
  return data ? readUpload(name, data, PROOF) : undefined;
}

/** A file of a posted form. */
export async function uploadOf(file: File): Promise<Upload> {
  const content = new Uint8Array(await file.arrayBuffer());
  return {
    name: withoutMarks(file.name).slice(-255),
    type: await typeOf(content),
    content,
    sha256: await sha256Hex(content),
  };
}

export function storeFile(world: World, upload: Upload): StoredFile {
  return { ...upload, id: newId(world), storedAt: world.now() };
}

/** What the audit log may hold of a file. */
export function fileFacts({ id, name, type, content, sha256 }: StoredFile) {
  return { id, name, type, size: content.length, sha256 };
}

/** Also for what the server makes itself, such as an export. */
export function fileResponse({ name, type, content }: Omit<Upload, "sha256">, { download = false } = {}): Response {
  const inPlace = !download && SHOWN_IN_PLACE.test(type);
  // Control characters and halves of a surrogate pair cannot stand in a header.
  const safeName = name.replace(/[\p{Cc}\p{Cs}/\\]/gu, "_") || undefined;
  const fallback = safeName?.replace(/[^ -~]/g, "_");
  const headers = {
    "Content-Type": type,
    "Content-Length": String(content.length),
    "Content-Disposition": contentDisposition(safeName, { type: inPlace ? "inline" : "attachment", fallback }),
    "X-Content-Type-Options": "nosniff",
  };
  return new Response(content, { headers });
}

export async function zipResponse(name: string, entries: Iterable<ZipEntry>): Promise<Response> {
  const content = new Uint8Array(await zipFile(entries).arrayBuffer());
  return fileResponse({ name, type: "application/zip", content });
}
