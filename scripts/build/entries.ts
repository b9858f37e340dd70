/*
 * Turns the source files into the sorted list of entries. A path that fits the pattern gives the
 * id, the declaration's text gives the lists without being run, and the files of the same name
 * beside it give markup and sheet. Once all entries are known, they are checked against each
 * other. Problems go to `report` and the search goes on, so one run can show several.
 */
import { existsSync } from "node:fs";
import { posix } from "node:path";
import type { EntryLists, Role } from "../../contracts/screen";
import { errorMessage } from "../../lib/parse.ts";
import { assembleMarkup } from "./page.ts";
import { areaOf, captures, type Source } from "./sources.ts";

export interface FoundEntry {
  id: string;
  area: string;
  path: string;
  lists: EntryLists;
  /** The assembled markup of the file of its name that lies beside it. */
  markup: string;
  /** The path of the sheet of its name. */
  sheet?: string;
}

/**
 * The group is filled only for `<name>.entry.ts`: `modules/pay/tabs/slip.entry.ts` gives `slip`,
 * while `modules/pay/screen.ts` leaves it undefined and the area stands in as the name.
 */
const ENTRY_PATH = /^(?:modules\/[^/]+|shell)\/(?:screen|(?:.+\/)?([^/.]+)\.entry)\.ts$/;
const ROLES: readonly Role[] = ["manager", "recruiter", "photographer"];

/** The lists stand at the first level of the declaration, where the formatter indents by two. */
function readLists({ path, text }: Source, report: (problem: string) => void): EntryLists {
  // Either all on one line, which is tried first, or up to the first `});` at the margin. Without
  // a match each list comes out undefined.
  const declaration = /^export default define(?:Screen|Entry)\(\{(?:.*\}\);$|[\s\S]*?^\}\);)/m.exec(text)?.[0];
  if (!declaration) report(`${path} must have \`export default defineScreen({ … })\` or \`defineEntry\``);

  function list(name: keyof EntryLists): string[] | undefined {
    // The `\b` keeps `offers` from matching `offersQuietly`. The bracketed part is optional, so
    // that a member with another kind of value is still found and can be refused below.
    const member = new RegExp(String.raw`(?:^ {2}|^export.*[{,] )${name}\b(?:: \[([^\]]*)\])?`, "m");
    const [found, items] = member.exec(declaration?.replace(/\/\/.*/g, "") ?? "") ?? [];
    if (!found) return undefined;
    // Strings, commas and spaces are taken out and nothing may remain: `"b", ...MORE` leaves
    // `...MORE`. For `offers: NAMES` there are no items at all, which is refused too.
    if (items?.replace(/"[^"]+"|[\s,]/g, "") !== "") report(`${path}: \`${name}\` must be a list of plain strings`);
    return captures(items ?? "", /"([^"]+)"/g);
  }

  // Filtering `ROLES` puts the roles in that fixed order, however the declaration lists them.
  const roles = list("startsFor");
  return {
    routes: list("routes"),
    offers: list("offers"),
    offersQuietly: list("offersQuietly"),
    ifLoaded: list("ifLoaded"),
    trueUntilLoaded: list("trueUntilLoaded"),
    firstReads: list("firstReads"),
    companions: list("companions"),
    startsFor: roles && ROLES.filter((role) => roles.includes(role)),
  };
}

function readMarkup(path: string | undefined, report: (problem: string) => void): string {
  try {
    return path ? assembleMarkup(path) : "";
  } catch (error) {
    report(`${path}: ${errorMessage(error)}`);
    return "";
  }
}

/** Finds every `modules/<area>/screen.ts` and every `<name>.entry.ts`, and what the page must know of each. */
export function findEntries(sources: readonly Source[], report: (problem: string) => void): FoundEntry[] {
  const entries = sources.flatMap((source): FoundEntry[] => {
    const area = areaOf(source.path);
    const found = ENTRY_PATH.exec(source.path);
    if (!area || !found) return [];
    const [, name = area] = found;
    const beside = (kind: string) => [`${posix.dirname(source.path)}/${name}.${kind}`].find(existsSync);
    // An entry named like its area gets the bare area as its id, the same as the area's screen;
    // having both is reported below as a double id.
    const id = name === area ? area : `${area}.${name}`;
    const lists = readLists(source, report);
    return [{ id, area, path: source.path, lists, markup: readMarkup(beside("html"), report), sheet: beside("css") }];
  });

  const owners = new Map<string, string>();
  for (const { id, path, lists } of entries) {
    const { routes = [], offers = [], offersQuietly = [], ifLoaded = [], trueUntilLoaded = [] } = lists;
    const names = [...offers, ...offersQuietly, ...ifLoaded, ...trueUntilLoaded].map((name) => `the name ${name}`);
    // The prefix keeps the kinds apart: a route and a name may be spelled alike, but a name may
    // occur just once across the four lists of all entries, even within one entry.
    for (const claim of [`the id ${id}`, ...routes.map((route) => `the route ${route}`), ...names]) {
      if (owners.has(claim)) report(`${path} and ${owners.get(claim)} both have ${claim}`);
      owners.set(claim, path);
    }
  }
  // Needs the complete list, as a companion may come later in it than the entry that names it.
  for (const { path, lists } of entries)
    for (const id of lists.companions ?? [])
      if (!entries.some((entry) => entry.id === id)) report(`${path}: there is no entry ${id}`);
  return entries.sort((one, other) => one.id.localeCompare(other.id));
}
