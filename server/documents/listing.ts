// A level of the drive or the whole of it, page by page. Files and folders run side by side under one cursor.
import type {
  DocumentIdsReply,
  DocumentRecord,
  DocumentSort,
  DocumentsLevelReply,
  DocumentsSearchReply,
  DocumentTotals,
} from "../../contracts/documents";
import { matcherFor } from "../../lib/domain/find-text";
import { sumOf } from "../../lib/domain/money";
import { WEEK_MS } from "../../lib/durations";
import { asRecord, asText, parseJson } from "../../lib/parse";
import { fromBase64, toBase64 } from "../ground/bytes";
import type { Call } from "../ground/call";
import { readChoice, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { cityByCode } from "../ground/rights";
import type { City } from "../ground/world";
import {
  destinationOf,
  driveOf,
  type Folder,
  folderNamed,
  isVisible,
  mayRead,
  pathOf,
  type StoredDocument,
} from "./records";
import { documentRecord, folderRecord, leasesOf, ownerNameOf, pathText } from "./views";

/**
 * Taken when the call sends no page size, an empty one or 0.
 */
const USUAL_PAGE = 60;
const LARGEST_PAGE = 200;

const SORTS = ["date", "oldest", "name", "size"] as const satisfies readonly DocumentSort[];

/** Where a row stands in the order. Kept in the cursor, so what comes or goes between two pages moves nothing. */
type Rank = [value: string | number, tie: string | number];

/**
 * Numbers inside names are compared as numbers: "Акт 2" comes before "Акт 10".
 */
const collator = new Intl.Collator("ru", { numeric: true });

/**
 * The first part that differs decides. Names that the collator holds equal, such as "2" and "02",
 * are then compared by their characters, so two different names never count as one place and
 * neither is lost between pages.
 */
function compareRanks(one: Rank, other: Rank): number {
  for (const [index, value] of one.entries()) {
    const against = other[index] ?? "";
    const difference =
      typeof value === "number"
        ? value - Number(against)
        : collator.compare(value, String(against)) || (value < String(against) ? -1 : Number(value > String(against)));
    if (difference) return difference;
  }
  return 0;
}

/**
 * All orders sort upwards, so a minus puts the newest or the largest first: sizes 500 and 400
 * become -500 and -400. `place` differs for each document and breaks ties, which the cursor needs
 * to resume at one exact row.
 */
const RANKS: Record<DocumentSort, (document: StoredDocument) => Rank> = {
  date: ({ storedAt, place }) => [-storedAt, -place],
  oldest: ({ storedAt, place }) => [storedAt, place],
  name: ({ title, name, place }) => [title || name, place],
  size: ({ content, place }) => [-content.length, -place],
};

/**
 * Two folders may bear one name, so the id breaks the tie.
 */
const folderRank = ({ name, id }: Folder): Rank => [name, id];

export interface Scope {
  /** That of the folder, or the one asked for. Null lists all that the caller may see. */
  city: City | null;
  folder?: Folder;
}

/** A route's `find` for whatever names a folder or else a city. */
export function namedPlace({ world, input }: Call): Scope {
  // The folder's own city wins, and a city sent beside it is not read. An unknown folder is
  // refused by `folderNamed`, not listed as the root.
  const folder = folderNamed(world, input.folder);
  if (folder) return { city: folder.city, folder };
  return { city: asText(input.city) ? cityByCode(world, input.city) : null };
}

/** A search has no level. */
export function namedScope({ world, input }: Call): Scope {
  return { city: asText(input.city) ? cityByCode(world, input.city) : null };
}

/** A city's own and the common ones. */
export function inScope({ account }: Call, { city }: Scope) {
  // Cities are compared as objects, so the scope must hold the world's own city and not a copy.
  // Without a city, each record is judged by what the account may see.
  return (record: { city: City | null }) => (city ? !record.city || record.city === city : isVisible(account, record));
}

interface Cursor {
  documents?: Rank;
  folders?: Rank;
}

/**
 * The cursor comes back from the client, so its shape is not relied on. ["Акт", 7] is taken as it
 * is, while [null, 7] keeps one usable part and counts as no rank.
 */
function readRank(value: unknown): Rank | undefined {
  const parts = Array.isArray(value)
    ? value.filter((part) => typeof part === "string" || typeof part === "number")
    : [];
  const [first, tie] = parts;
  return first === undefined || tie === undefined ? undefined : [first, tie];
}

/**
 * No cursor means the start of both lists. One rank may be absent, and that list then starts from
 * its top; a cursor with neither is refused, since starting over would repeat rows already shown.
 */
function readCursor(input: Body): Cursor {
  const sent = readText(input.cursor, "Место в списке", 4000);
  if (!sent) return {};
  const bytes = fromBase64(sent);
  const { documents, folders } = asRecord(bytes && parseJson(new TextDecoder().decode(bytes)));
  const cursor = { documents: readRank(documents), folders: readRank(folders) };
  if (!cursor.documents && !cursor.folders) throw new Refusal(422, "Список изменился. Обнови его");
  return cursor;
}

function writeCursor(cursor: Cursor): string {
  // A list that has shown nothing yet has an undefined rank, which JSON leaves out and
  // `readCursor` reads as undefined again.
  const text = toBase64(new TextEncoder().encode(JSON.stringify(cursor)));
  // The URL form of base64 without padding, so that the cursor can stand in a query string
  // unescaped.
  return text.replaceAll("+", "-").replaceAll("/", "_").replace(/=+$/, "");
}

/**
 * Keeps the rows strictly after the cursor, so the row it was taken from need not exist any more.
 * With ranks 1 to 5, size 2 and a cursor at 2, the page is 3 and 4, `last` is 4, and `hasMore`
 * holds because three rows were left. An empty page hands back `after`: a finished list then stays
 * finished while the other one goes on, instead of starting again.
 */
function pageAfter<Item>(items: readonly Item[], rankOf: (item: Item) => Rank, after: Rank | undefined, size: number) {
  const ranked = items
    .map((item) => ({ item, rank: rankOf(item) }))
    .filter(({ rank }) => !after || compareRanks(rank, after) > 0)
    .sort((one, other) => compareRanks(one.rank, other.rank));
  const page = ranked.slice(0, size);
  return { items: page.map(({ item }) => item), last: page.at(-1)?.rank ?? after, hasMore: ranked.length > size };
}

/**
 * Documents without a category are left out of `categories`, and common ones out of `cities`. A
 * document exactly a week old is no longer recent.
 */
function countsOf(documents: readonly StoredDocument[], now: number) {
  const categories = new Map<string, number>();
  for (const { category } of documents) if (category) categories.set(category, (categories.get(category) ?? 0) + 1);
  const totals: DocumentTotals = {
    count: documents.length,
    size: sumOf(documents, ({ content }) => content.length),
    cities: new Set(documents.map(({ city }) => city).filter(Boolean)).size,
    common: documents.filter(({ city }) => !city).length,
    named: documents.filter(({ employeeId }) => employeeId).length,
    categories: categories.size,
    recent: documents.filter(({ storedAt }) => now - storedAt < WEEK_MS).length,
  };
  return { totals, categories: Object.fromEntries(categories) };
}

/** The one page that all listings are made of. With `isLevel` it holds what lies directly in the folder or the root. */
function pageOf(call: Call, scope: Scope, isLevel: boolean) {
  const { world, input } = call;
  const { folder } = scope;
  const matches = matcherFor(readText(input.q, "Поиск", 200));
  const category = asText(input.category);
  const size = readWhole(input.pageSize || USUAL_PAGE, "Число записей", 1, LARGEST_PAGE);
  const rankOf = RANKS[readChoice(input.sort || "date", "Порядок", SORTS)];
  const isIdsOnly = input.idsOnly === "1";

  const drive = driveOf(world);
  // What the caller may not read is dropped here, before searching and counting, so that neither
  // the matches nor the totals give away that it exists.
  const [documents, folders] = [
    drive.documents.filter(inScope(call, scope)).filter((document) => mayRead(call.account, document)),
    drive.folders.filter(inScope(call, scope)),
  ];
  // Records at the root carry an empty folder id, so the same comparison serves the root and a
  // folder.
  const level = folder?.id ?? "";
  const found = documents.filter(
    (document) =>
      (!isLevel || document.folderId === level) &&
      (!category || document.category === category) &&
      matches(document.title, document.name, document.category),
  );
  // A category has files alone: over the whole drive it would bring every folder there is.
  const isOfCategory = !isLevel && category !== "" && !asText(input.q).trim();
  // As soon as there is a search text, folders are back beside the category and are matched by
  // name.
  const foundFolders = isOfCategory
    ? []
    : folders.filter(({ parentId, name }) => (!isLevel || parentId === level) && matches(name));

  const after = readCursor(input);
  const page = pageAfter(found, rankOf, after.documents, size);
  // With ids alone no folder is paged, so `hasMore` depends on the documents; `matched` still
  // counts the folders found.
  const folderPage = pageAfter(isIdsOnly ? [] : foundFolders, folderRank, after.folders, size);
  const hasMore = page.hasMore || folderPage.hasMore;
  return {
    shared: {
      ok: true,
      nextCursor: hasMore ? writeCursor({ documents: page.last, folders: folderPage.last }) : "",
      matched: { count: found.length, folders: foundFolders.length },
      ...leasesOf(call, scope.city),
    } as const,
    documents: page.items.map((each) => ({
      ...documentRecord(each),
      ownerName: ownerNameOf(world, each.employeeId),
    })),
    folders: folderPage.items.map((each) => folderRecord(call, each)),
    // A function, so that a reply of ids alone is spared the counting. The totals disregard the
    // search text and the category. In a folder they cover the files directly in it, but at the
    // root all files of the scope, not just those lying there.
    counts: () => ({
      ...countsOf(folder ? documents.filter(({ folderId }) => folderId === level) : documents, world.now()),
      offlineCurrent: destinationOf(scope.city, folder),
    }),
    isIdsOnly,
  };
}

function idsReply({ shared, documents }: ReturnType<typeof pageOf>): DocumentIdsReply {
  // Carries the `_offlineCurrent` of each document beside its id, in the same order as `ids`.
  const offlineRecords = documents.map(({ id, _offlineCurrent }) => ({ id, _offlineCurrent }));
  return { ...shared, ids: documents.map(({ id }) => id), offlineRecords };
}

export function levelReply(call: Call, scope: Scope): DocumentsLevelReply | DocumentIdsReply {
  const page = pageOf(call, scope, true);
  if (page.isIdsOnly) return idsReply(page);
  const { shared, documents, folders, counts } = page;
  // Runs from the top folder down to the open one, and is empty at the root.
  const breadcrumb = pathOf(call.world, scope.folder).map(({ id, name }) => ({ id, name }));
  const folder = scope.folder ? folderRecord(call, scope.folder) : null;
  return { ...shared, ...counts(), documents, folders, breadcrumb, folder };
}

export function searchReply(call: Call, scope: Scope): DocumentsSearchReply | DocumentIdsReply {
  const { world } = call;
  const page = pageOf(call, scope, false);
  if (page.isIdsOnly) return idsReply(page);
  const { shared, documents, folders, counts } = page;
  // Results come from any depth of the drive, so each one says where it lies.
  const placed = (record: DocumentRecord) => ({ ...record, pathText: pathText(world, record.folderId) });
  return {
    ...shared,
    ...counts(),
    results: documents.map(placed),
    folders: folders.map((folder) => ({ ...folder, pathText: pathText(world, folder.parentId) })),
  };
}

/** The newest of the whole drive: what a device lists without a network after its uploads have arrived. */
export function newestReply(call: Call, scope: Scope) {
  // The input is replaced as a whole, so a search, category, order or cursor in the call has no
  // effect: this is the first page by date, with at most 200 documents and 200 folders. The scope
  // was already worked out from the real input.
  const { shared, documents, folders, counts } = pageOf({ ...call, input: { pageSize: LARGEST_PAGE } }, scope, false);
  return { ...shared, ...counts(), documents, folders };
}
