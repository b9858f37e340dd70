// Decides in which script each source file is shipped. Every file is in exactly one, so its state exists once.
import { posix } from "node:path";
import { areaOf } from "./sources";

export const PAGE_PACK = "page";
/** The screen that must open soonest. Its share of the ground travels without the rest. */
const SOONEST = "workday";
/** What that screen shares with others. It needs nothing but the page, which has always run before it comes. */
export const GROUND_PACK = "lib";
/** What the page runs only after its first frame. */
export const LATE_PAGE_PACK = "page-late";

/** The page's files, and by entry id the files that the entry imports, directly or not. */
export function assignPacks(
  page: ReadonlySet<string>,
  entries: ReadonlyMap<string, ReadonlySet<string>>,
): Map<string, string> {
  const users = new Map<string, string[]>();
  for (const [id, files] of entries) {
    for (const file of files) users.set(file, [...(users.get(file) ?? []), id]);
  }
  const packs = new Map([...users].map(([file, ids]) => [file, packFor(file, ids)]));
  for (const file of page) packs.set(file, PAGE_PACK);
  return packs;
}

/**
 * Shared ground goes by its folder, so that a screen makes few requests and one without charts fetches none. What an
 * area's entries share goes by who shares it, so that no tab carries another's code.
 */
function packFor(file: string, users: readonly string[]): string {
  const [first = "", ...others] = users;
  if (!others.length) return first;
  // It comes to everybody a moment later anyway.
  if (first === LATE_PAGE_PACK && !file.startsWith("lib/")) return first;
  if (areaOf(file)) return [first, ...others.map((id) => id.split(".").at(-1))].join("~");
  if (users.includes(SOONEST)) return GROUND_PACK;
  return file.startsWith("lib/screen/") ? posix.dirname(file).split("/").slice(0, 3).join("-") : "lib-more";
}
