// What a lesson's files are, and which of them a device may keep.
import type { AcademyLesson, LessonMediaItem } from "../../contracts/academy";
import type { OfflineCapabilityLease } from "../../contracts/offline-operations";
import type { LessonMediaFile, LessonMediaManifest } from "../../contracts/stored-files";
import { sha256Hex } from "../../lib/canonical-json";
import { isPublicFile, LARGEST_FILE, LARGEST_TOTAL, MOST_FILES, SIGNATURES } from "../../lib/domain/device-files";
import { isCount } from "../../lib/parse";
import { digestOf } from "../ground/offline/receipts";
import type { World } from "../ground/world";
import type { Lesson } from "./records";

/**
 * Works out which media of one lesson a client is shown and which files it may store. mediaOf
 * first settles each item's offline facts and lists the outside links, and only with a lease goes
 * on to build manifests. The site's own files are loaded and hashed in assetFacts, while outside
 * files rest on the facts written in the item, which pinnedFacts checks. Both paths meet in
 * fileOf, and withinLimits then cuts each manifest by itself.
 */
const LONGEST_TITLE = 160;
const PARTS = ["url", "before", "after"] as const;

type Facts = Pick<LessonMediaFile, "mime" | "bytes" | "sha256">;

function outsideUrl(address: string): URL | undefined {
  try {
    return new URL(address);
  } catch {
    // An address without a host is one of our own.
    return undefined;
  }
}

function addressOf(item: LessonMediaItem, part: LessonMediaFile["part"]): string {
  // An empty `url` falls through to `src`, since `||` skips it where `??` would not.
  return (part === "url" ? item.url || item.src : item[part]) ?? "";
}

/**
 * Facts may be partial: a missing field fails like a wrong one. Zero bytes are refused, exactly
 * LARGEST_FILE passes, and the hash must be 64 lowercase hex digits.
 */
function isPinned({ mime, bytes, sha256 }: Partial<Facts>): boolean {
  const isSize = isCount(bytes) && bytes > 0 && bytes <= LARGEST_FILE;
  return isSize && SIGNATURES.has(mime ?? "") && /^[0-9a-f]{64}$/.test(sha256 ?? "");
}

/** Of an outside file, in its author's words: the server never fetches it. */
function pinnedFacts({ offline, ...item }: LessonMediaItem): Facts | undefined {
  const address = outsideUrl(addressOf(item, "url"));
  if (!address || !isPublicFile(address) || !offline || !isPinned(offline)) return undefined;
  const { mime = "", bytes = 0, sha256 = "" } = offline;
  return { mime, bytes, sha256 };
}

async function assetFacts(world: World, address: string): Promise<Facts | undefined> {
  // The path must stay under /assets/: a query, fragment, backslash, percent sign or dot segment
  // rules it out before anything is requested. `/assets/a.jpg` goes on, `/assets/../a.jpg` does
  // not.
  const leadsOut = !address.startsWith("/assets/") || /[\\?#%]|\/\.\.?(\/|$)/.test(address);
  const response = leadsOut ? undefined : await world.siteFile?.(address);
  if (!response?.ok) return undefined;
  const content = new Uint8Array(await response.arrayBuffer());
  const facts = {
    mime: response.headers.get("Content-Type") ?? "",
    bytes: content.length,
    sha256: await sha256Hex(content),
  };
  return isPinned(facts) ? facts : undefined;
}

function fileOf(item: LessonMediaItem, index: number, part: LessonMediaFile["part"], facts: Facts): LessonMediaFile {
  const title = { url: "", before: "до", after: "после" }[part];
  const named = [item.title || "Файл урока", title].filter(Boolean).join(" · ");
  return {
    key: `${index}:${part}`,
    index,
    part,
    url: addressOf(item, part),
    ...facts,
    version: facts.sha256,
    title: named.slice(0, LONGEST_TITLE),
  };
}

/** A device refuses a manifest above its limits whole. */
function withinLimits(files: readonly LessonMediaFile[]): LessonMediaFile[] {
  let total = 0;
  // The total grows even on a file that is left out, so once the limit is passed every later file
  // goes too. With a limit of 10, sizes 6, 5 and 1 keep only the first.
  return files.slice(0, MOST_FILES).filter(({ bytes }) => {
    total += bytes;
    return total <= LARGEST_TOTAL;
  });
}

/** Without a lease, as in a preview, nothing may be kept. */
export async function mediaOf(
  world: World,
  lesson: Lesson,
  lease: OfflineCapabilityLease | undefined,
): Promise<Omit<AcademyLesson, "id" | "moduleId" | "title" | "body" | "read">> {
  // An item whose offline facts fail the check goes out without them.
  const media = lesson.media.map(({ offline, ...item }) => {
    const facts = offline && pinnedFacts({ ...item, offline });
    return facts ? { ...item, offline: { ...facts, url: addressOf(item, "url") } } : item;
  });
  const externalMedia = lesson.media.flatMap((item) => {
    const address = outsideUrl(addressOf(item, "url"));
    return address ? [{ url: address.href, title: item.title || "Внешний материал", type: item.type }] : [];
  });
  if (!lease) return { media, externalMedia };

  const { actor, city, expiresAt } = lease;
  // An edit of the title, body or media list changes this version. New bytes behind the same asset
  // address show only in the file's own `version`.
  const lessonVersion = digestOf([lesson.id, lesson.title, lesson.body, lesson.media]);
  const manifest = (protocol: LessonMediaManifest["protocol"], files: LessonMediaFile[]): LessonMediaManifest => ({
    protocol,
    lessonId: lesson.id,
    lessonVersion,
    actor,
    city,
    expiresAt,
    files: withinLimits(files),
  });
  // Promise.all keeps the lesson's order, so the limits cut from its end, whichever file loads
  // first.
  const own = await Promise.all(
    lesson.media.flatMap((item, index) =>
      PARTS.map(async (part) => {
        const facts = await assetFacts(world, addressOf(item, part));
        return facts ? [fileOf(item, index, part, facts)] : [];
      }),
    ),
  );
  const pinned = lesson.media.flatMap((item, index) => {
    const facts = pinnedFacts(item);
    return facts ? [fileOf(item, index, "url", facts)] : [];
  });
  return {
    media,
    externalMedia,
    ...(own.some((files) => files.length) && { mediaOffline: manifest(1, own.flat()) }),
    ...(pinned.length && { mediaExternalOffline: manifest("external-1", pinned) }),
  };
}
