/*
 * Turns what the server says about a lesson's files into a manifest the device may act on, or
 * refuses it whole. Two entry points share one check of protocol, employee, city, lease and
 * totals, and differ in the rule for addresses that they pass down to each file. The result is
 * rebuilt from the checked fields, so anything else in the input is dropped. Links that can only
 * be shown with a connection take a looser path: unsuitable ones are skipped, not refused.
 */
import type { AcademyMediaOffline, LessonMediaFile, LessonMediaManifest } from "../../../contracts/stored-files";
import { isPublicFile, LARGEST_FILE, LARGEST_TOTAL, MOST_FILES, SIGNATURES } from "../../../lib/domain/device-files";
import { isLeaseEnd } from "../../../lib/net/server-clock";
import { asRecord, asRecords, asText, isCount } from "../../../lib/parse";
import { asList, isHash, isPositive, must } from "../resources/forms";
import { isWritingActor } from "./shelf";

/** Which files of a lesson the device may fetch: our own assets, or public files behind a direct HTTPS link. */

const MOST_MEDIA = 40;
const LONGEST_URL = 2000;
const LONGEST_TITLE = 160;
const NOT_DIRECT = "Нужна прямая HTTPS-ссылка на публичный файл.";

/**
 * Without a base a relative address does not parse, which gives undefined like a value that is not
 * text.
 */
function parseUrl(text: unknown, base?: string): URL | undefined {
  try {
    return typeof text === "string" ? new URL(text, base) : undefined;
  } catch {
    return undefined;
  }
}

function assetPath(value: unknown): string | undefined {
  const url = parseUrl(value, location.href);
  if (url?.origin !== location.origin || url.search || url.hash) return undefined;
  try {
    // Both the given text and the parsed path are checked, because parsing already resolves plain
    // dot segments. `/assets/..%2fx` survives parsing, but decodes to `/assets/../x` and is
    // refused. A full address of our own origin is refused too, as its text does not begin with
    // `/assets/`.
    const spellings = [asText(value), url.pathname];
    const decoded = spellings.map(decodeURIComponent);
    const leadsOut = decoded.some((path) => /\\|\/\.\.?(\/|$)/.test(path));
    return !leadsOut && spellings.every((path) => path.startsWith("/assets/")) ? url.pathname : undefined;
  } catch {
    // Decoding throws on a malformed percent sequence, which counts as a refusal.
    return undefined;
  }
}

/**
 * The length limit applies to the text as given, not to the resolved address.
 */
function foreignUrl(value: unknown, base?: string): URL | undefined {
  const url = parseUrl(value, base);
  const isForeign = url && url.origin !== location.origin && !url.username && !url.password;
  return isForeign && asText(value).length <= LONGEST_URL ? url : undefined;
}

function publicFileUrl(value: unknown): string | undefined {
  const url = foreignUrl(value);
  return url && isPublicFile(url) ? url.href : undefined;
}

type UrlRule = (value: unknown) => string | undefined;

function fileOf(entry: unknown, allowedUrl: UrlRule): LessonMediaFile {
  const { key, index, part, url: given, mime, bytes, sha256, version, title } = asRecord(entry);
  const url = allowedUrl(given);
  const refusal = "Файл не подтверждён сервером.";
  must(part === "url" || part === "before" || part === "after", refusal);
  // Index 3 with part `before` must have the key `3:before`. Indexes run from 0 to 39.
  must(isCount(index) && index < MOST_MEDIA && key === `${index}:${part}` && url, refusal);
  must(typeof mime === "string" && SIGNATURES.has(mime) && isPositive(bytes) && bytes <= LARGEST_FILE, refusal);
  must(isHash(sha256) && version === sha256 && typeof title === "string" && title.length <= LONGEST_TITLE, refusal);
  // The address kept is the one the rule returned, in its parsed form.
  return { key: `${index}:${part}`, index, part, url, mime, bytes, sha256, version: sha256, title };
}

function manifestOf(
  value: unknown,
  protocol: LessonMediaManifest["protocol"],
  allowedUrl: UrlRule,
): LessonMediaManifest {
  const { protocol: given, lessonId, lessonVersion, actor, city, expiresAt, files: entries } = asRecord(value);
  const refusal = "Срок или исходный материал не подтверждён. Откройте урок с интернетом.";
  must(given === protocol && typeof lessonId === "string" && isHash(lessonVersion), refusal);
  must(isWritingActor(actor) && actor.role === "employee" && actor.employeeId, refusal);
  must(typeof city === "string" && asList(actor.cities).includes(city), refusal);
  must(isLeaseEnd(expiresAt) && Array.isArray(entries) && entries.length <= MOST_FILES, refusal);
  const files = entries.map((entry) => fileOf(entry, allowedUrl));
  // Two entries with the same key would describe one place in the lesson twice, so the set must be
  // as large as the list.
  const areDistinct = new Set(files.map(({ key }) => key)).size === files.length;
  const total = files.reduce((sum, { bytes }) => sum + bytes, 0);
  must(areDistinct && total <= LARGEST_TOTAL, "Материалы превышают лимит устройства.");
  return { protocol, lessonId, lessonVersion, actor: structuredClone(actor), city, expiresAt, files };
}

export function manifest(value: unknown): LessonMediaManifest {
  return manifestOf(value, 1, assetPath);
}

export function externalManifest(value: unknown): LessonMediaManifest {
  const { protocol, files } = asRecord(value);
  must(protocol === "external-1", "Внешний файл не подтверждён.");
  // Checked ahead of the common path so that an unsuitable link gets its own message, not the
  // general refusal of `fileOf`.
  must(Array.isArray(files) && files.every((file) => publicFileUrl(asRecord(file).url)), NOT_DIRECT);
  return manifestOf(value, protocol, publicFileUrl);
}

/** What only another site can show, for use with a connection. */
export const externalLinks: AcademyMediaOffline["externalLinks"] = (media) =>
  asRecords(asList(media).slice(0, MOST_MEDIA)).flatMap((item) => {
    // A relative address resolves to our own origin and is therefore left out as not foreign.
    const url = foreignUrl(item.url || item.src, location.href);
    // Plain HTTP is allowed here; other schemes, such as `mailto:`, are skipped.
    if (!url || !/^https?:$/.test(url.protocol)) return [];
    const title = (asText(item.title) || "Внешний материал").slice(0, LONGEST_TITLE);
    return [{ url: url.href, title, type: (asText(item.type) || "link").slice(0, 40) }];
  });
