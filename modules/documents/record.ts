// The drive's records as the page holds them, and how a file is worded.

import type { DocumentFolder, DocumentRecord } from "../../contracts/documents";
import { daysText } from "../../lib/domain/counts";
import { parseTimestamp } from "../../lib/domain/dates";
import { DAY_MS, WEEK_MS } from "../../lib/durations";
import { asNumber, asRecord, asText } from "../../lib/parse";
import type { Tone } from "../../lib/screen/look/tone";

/** The baseline is for the server alone: a command sends it back as it came. */
export interface DriveDocument extends Omit<DocumentRecord, "_offlineCurrent"> {
  _offlineCurrent: unknown;
}

export interface DriveFolder extends Omit<DocumentFolder, "_offlineCurrent"> {
  _offlineCurrent: unknown;
}

const RECENT_MS = WEEK_MS;
const UPLOADED = new Intl.DateTimeFormat("ru-RU", {
  day: "2-digit",
  month: "short",
  year: "numeric",
  hour: "2-digit",
  minute: "2-digit",
});

/** A server that marks no notes still names their files: a title, and a text named after it. */
function isNote(row: Record<string, unknown>): boolean {
  if (typeof row.isNote === "boolean") return row.isNote;
  return (
    /^text\/plain\b/i.test(asText(row.mime)) && /\.txt$/i.test(asText(row.name)) && asText(row.title).trim() !== ""
  );
}

export function parseDocument(row: Record<string, unknown>): DriveDocument {
  return {
    id: asText(row.id),
    name: asText(row.name),
    title: asText(row.title),
    mime: asText(row.mime),
    size: asNumber(row.size),
    category: asText(row.category),
    city: asText(row.city),
    ownerId: asText(row.ownerId),
    folderId: asText(row.folderId),
    uploadedAt: asText(row.uploadedAt),
    uploadedByName: asText(row.uploadedByName),
    expiresAt: asText(row.expiresAt),
    isNote: isNote(row),
    pathText: asText(row.pathText),
    _offlineCurrent: row._offlineCurrent,
  };
}

export function parseFolder(row: Record<string, unknown>): DriveFolder {
  return {
    id: asText(row.id),
    name: asText(row.name),
    parentId: asText(row.parentId),
    city: asText(row.city),
    docCount: asNumber(row.docCount),
    subCount: asNumber(row.subCount),
    size: asNumber(row.size),
    pathText: asText(row.pathText),
    isOwn: row.isOwn === true,
    _offlineCurrent: row._offlineCurrent,
  };
}

/** Of a baseline: select-all reads nothing else of a file. */
export function cityOfBaseline(baseline: unknown): string {
  return asText(asRecord(asRecord(baseline).row).city);
}

export const titleOf = ({ title, name }: Pick<DriveDocument, "title" | "name">) => title || name;

function extensionOf(name: string): string {
  return name.toLowerCase().split(".").at(-1) ?? "";
}

/** On the card's picture. A name without a dot has none. */
export function docbExtLabel(name: string): string {
  const extension = name.includes(".") ? extensionOf(name) : "";
  return extension.length <= 5 ? extension.toUpperCase() : "";
}

type Kind = readonly [name: string, mime: RegExp | undefined, extensions: readonly string[]];

const ICONS: readonly Kind[] = [
  ["image", /^image\//, []],
  ["film", /^video\//, []],
  ["music", /^audio\//, []],
  ["file-text", /^application\/pdf$/, ["pdf", "doc", "docx", "rtf", "odt"]],
  ["sheet", undefined, ["xls", "xlsx", "csv", "ods"]],
  ["presentation", undefined, ["ppt", "pptx", "odp"]],
  ["file-archive", undefined, ["zip", "rar", "7z", "tar", "gz"]],
];

const TONES: readonly Kind[] = [
  ["red", /^application\/pdf$/, ["pdf"]],
  ["amber", /^image\//, ["png", "jpg", "jpeg", "gif", "webp", "svg", "heic"]],
  ["blue", undefined, ["doc", "docx", "rtf", "odt", "txt"]],
  ["green", undefined, ["xls", "xlsx", "csv", "ods"]],
  ["blue", /^(?:video|audio)\//, []],
];

function kindOf(table: readonly Kind[], name: string, mime: string): string | undefined {
  const extension = extensionOf(name);
  return table.find(([, type, extensions]) => type?.test(mime.toLowerCase()) || extensions.includes(extension))?.[0];
}

export const docsIconFor = (name: string, mime: string) => kindOf(ICONS, name, mime) ?? "file";
export const docbToneFor = (name: string, mime: string) => kindOf(TONES, name, mime) ?? "mut";

/** The moment of the upload; 0 for a stamp that cannot be read. */
export function docbTimeMs({ uploadedAt }: Pick<DriveDocument, "uploadedAt">): number {
  return parseTimestamp(uploadedAt.trim())?.getTime() ?? 0;
}

export function docbIsNew(document: Pick<DriveDocument, "uploadedAt">, now = Date.now()): boolean {
  return now - docbTimeMs(document) < RECENT_MS;
}

/** In the device's own time zone. */
export function docsFormatDate(stamp: string): string {
  const text = stamp.trim();
  if (!text) return "—";
  const moment = parseTimestamp(text);
  if (!moment) return text;
  return UPLOADED.format(moment);
}

interface Expiry {
  tone: Tone;
  text: string;
}

/** Whole local days, so a change to summer time moves nothing. */
export function expiryOf({ expiresAt }: Pick<DriveDocument, "expiresAt">, now = new Date()): Expiry | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(expiresAt.trim()) ?? [];
  if (!year || !month || !day) return undefined;
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  const last = new Date(Number(year), Number(month) - 1, Number(day));
  const left = Math.round((last.getTime() - today.getTime()) / DAY_MS);
  const date = `${day}.${month}.${year}`;
  if (left < 0) return { tone: "bad", text: `просрочен · ${date}` };
  if (left === 0) return { tone: "bad", text: "истекает сегодня" };
  if (left <= 7) return { tone: "bad", text: `${daysText(left)} · ${date}` };
  return left <= 30 ? { tone: "warn", text: `${left} дн. · ${date}` } : { tone: "muted", text: `до ${date}` };
}
