// Reduces a reply to what may be shown from the device. Projecting a projection changes nothing.
import { isLeaseEnd } from "../../../lib/net/server-clock";
import { asRecord, isCount, isRecord } from "../../../lib/parse";
import { sanitiseAcademy } from "./academy-projection";
import { labels } from "./labels";
import { family, type ReadFamily } from "./policy";
import { containers, extraContainers, extraFields, tableHeaders, tablePaths } from "./projection-tables";
import { type Fields, has, isDay, isFiniteNumber, isScalar, isText, isTexts } from "./shapes";
import { words } from "./words";

/**
 * Depth grows at lists as well as records: with the reply at 0, a list in one of its fields stands
 * at 1 and that list's records at 2. Whatever lies deeper than 7 becomes null.
 */
const MAX_DEPTH = 7;
const MAX_TEXT = 3000;
const MAX_LIST = 300;
const MAX_COLUMNS = 35;
const MAX_CURRENCIES = 30;
const ASSIGNEES = "/api/tasks/assignees";
const CHAT_FIELDS = words("ok name title kind city body text");
const SUMS_OVER_CITIES = words("totals average monthly");
const READS_IN_MINOR_UNITS = words("/api/expenses /api/expenses/pending-all /api/expenses/approved-all");

interface Read {
  path: string;
  family: ReadFamily;
}

function plain(value: unknown): string | number | boolean | null {
  if (isText(value)) return value.slice(0, MAX_TEXT);
  return isFiniteNumber(value) || typeof value === "boolean" ? value : null;
}

/** A list that was cut once never counts as complete again. */
function projectPoints({ ok, city, points, offlineTruncated, totalCount }: Fields): Fields | null {
  // One name over the limit refuses the whole reply, because a shortened name would pass for
  // another point. Of 301 points 300 are kept, with totalCount 301 and the truncation flag set; a
  // second pass sees 300 points and the flag, and leaves 301 standing.
  if (ok !== true || !isText(city) || !isTexts(points) || points.some((name) => name.length > MAX_TEXT)) return null;
  const wasCut = offlineTruncated === true;
  return {
    ok,
    city,
    points: points.slice(0, MAX_LIST),
    totalCount: wasCut && isCount(totalCount) && totalCount >= points.length ? totalCount : points.length,
    offlineTruncated: wasCut || points.length > MAX_LIST,
  };
}

/** The permission to create a task with files offline, kept only while it is well-formed and lasts. */
function taskFilesLease({ offlineCreateFilesProtocol, offlineActor: actor, offlineExpiresAt }: Fields): Fields {
  // The six keys are the three ids, readOnly, role and cities, so an actor with one field more is
  // refused. A refusal gives an empty object, which adds nothing when projectRecord merges it.
  const holds =
    offlineCreateFilesProtocol === 3 &&
    isLeaseEnd(offlineExpiresAt) &&
    has(actor, "uid aid employeeId", (id) => id === null || isText(id)) &&
    Object.keys(actor).length === 6 &&
    actor.readOnly === false &&
    (actor.role === "admin" || actor.role === "manager") &&
    (actor.cities === null || isTexts(actor.cities));
  return holds ? { offlineCreateFilesProtocol, offlineActor: structuredClone(actor), offlineExpiresAt } : {};
}

/**
 * Works with column positions, so that headers and cells stay aligned: if the first and third of
 * three headers are allowed, each row gives its cells 0 and 2. A cell that can't be shown becomes
 * an empty string, since leaving it out would shift its neighbours.
 */
function projectTable(headers: unknown[], rows: unknown[]): Fields {
  const columns = [...headers.keys()].filter((column) => tableHeaders.has(headers[column])).slice(0, MAX_COLUMNS);
  return {
    headers: columns.map((column) => headers[column]),
    rows: rows.slice(0, MAX_LIST).map((row) => {
      const { cells } = asRecord(row);
      return { cells: columns.map((column) => (Array.isArray(cells) ? (plain(cells[column]) ?? "") : "")) };
    }),
  };
}

/**
 * Turns a record keyed by currency code into a list. The buckets get the depth that items of a
 * list in the same field would have.
 */
function projectCurrencies(buckets: Fields, depth: number, read: Read): Fields[] {
  return Object.entries(buckets)
    .filter(([code]) => /^[A-Z]{3}$/.test(code))
    .slice(0, MAX_CURRENCIES)
    .flatMap(([currencyCode, bucket]) => {
      // The code is spread in last, so it wins over a currencyCode inside the bucket.
      const kept = project(bucket, depth + 1, read);
      return isRecord(kept) ? [{ ...kept, currencyCode }] : [];
    });
}

/**
 * The keys named here are settled before the label lists are asked, so a label for "id" would not
 * let it through on another path.
 */
function keepsScalar(key: string, value: unknown, { path, family }: Read): boolean {
  if (key === "amountMinor" || key === "amount_minor") return READS_IN_MINOR_UNITS.has(path);
  if (key === "ok") return typeof value === "boolean";
  if (key === "id") return path === ASSIGNEES;
  if (key === "offlineCreateSmsContract") return path === "/api/hiring/sources" && value === 20;
  if (key === "offlineCreateProtocol" || key === "offlineWriteProtocol") return true;
  return Object.hasOwn(labels, key) || Boolean(extraFields[family]?.has(key)) || (isText(value) && isDay(key));
}

/**
 * Judged with the whole record at hand, because mixedCurrency stands beside the sums it makes
 * meaningless. For chat this is an extra gate: a key that passes must still be accepted by
 * projectField.
 */
function isWithheld(key: string, owner: Fields, { family }: Read): boolean {
  if (family === "director") return owner.mixedCurrency === true && SUMS_OVER_CITIES.has(key);
  return family === "chat" && !(CHAT_FIELDS.has(key) || extraFields.chat?.has(key) || extraContainers.chat?.has(key));
}

/**
 * Null means that the field is dropped. Zero, false and an empty string are not null, so
 * projectRecord does not lose them by its check.
 */
function projectField(key: string, value: unknown, depth: number, read: Read): unknown {
  if (isScalar(value)) return keepsScalar(key, value, read) ? plain(value) : null;
  if (read.family === "director" && key === "currencyBuckets" && isRecord(value)) {
    return projectCurrencies(value, depth + 1, read);
  }
  return containers.has(key) || extraContainers[read.family]?.has(key) ? project(value, depth + 1, read) : null;
}

function projectRecord(data: Fields, depth: number, read: Read): Fields | null {
  const { headers, rows } = data;
  const isTable = tablePaths.has(read.path) && Array.isArray(headers) && Array.isArray(rows);
  const kept = isTable ? projectTable(headers, rows) : {};
  if (read.path === ASSIGNEES && depth === 0) Object.assign(kept, taskFilesLease(data));
  // The name is lifted out of the author's record, so it remains even where that record is
  // withheld.
  const authorName = read.family === "chat" && asRecord(data.author).name;
  if (isText(authorName)) kept.authorName = plain(authorName);

  const entries = Object.entries(data);
  for (const [key, value] of entries) {
    if (isWithheld(key, data, read) || (isTable && key === "rows")) continue;
    const field = projectField(key, value, depth, read);
    if (field !== null) kept[key] = field;
    // In a record directly inside the reply, key "2" with 500 also yields decade2 with the title
    // "Декада 2" and the target 500.
    if (read.path === "/api/decade-targets" && depth === 1 && /^[123]$/.test(key) && isFiniteNumber(value)) {
      kept[`decade${key}`] = { title: `Декада ${key}`, target: value };
    }
  }
  // A record that came empty stays an empty record, but one that lost all its fields becomes null
  // and vanishes from its parent, which may then vanish too.
  return Object.keys(kept).length || !entries.length ? kept : null;
}

/**
 * Scalars inside a list are dropped, since only records and lists get through here. The list is
 * cut before its nulls are filtered out, so it can end up shorter than the limit, or empty.
 */
function project(data: unknown, depth: number, read: Read): unknown {
  if (depth > MAX_DEPTH) return null;
  if (!Array.isArray(data)) return isRecord(data) ? projectRecord(data, depth, read) : null;
  return data
    .slice(0, MAX_LIST)
    .map((item) => project(item, depth + 1, read))
    .filter((item) => item !== null);
}

/** Null when nothing may be kept. Only learning content of an unknown shape makes it throw. */
export function sanitise(data: unknown, { path }: { path: string }): unknown {
  const read = { path, family: family(path) };
  if (read.family === "academy") return sanitiseAcademy(data, 0) ?? null;
  return path === "/api/points" ? projectPoints(asRecord(data)) : project(data, 0, read);
}
