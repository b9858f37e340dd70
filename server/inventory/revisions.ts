// How a stock-take is told: to those who count, in the archive, and in the overviews of director and region.
import type { InventoryAuditRow } from "../../contracts/director";
import type {
  InventoryBaseline,
  InventoryRevision,
  InventoryRevisionLine,
  RevisionReply,
  RevisionReportReply,
  RevisionSummary,
} from "../../contracts/inventory";
import { asText } from "../../lib/parse";
import type { Call, RequestCall } from "../ground/call";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { isManagement, namedCity, seesCity } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { countsOf } from "./lines";
import { currentMonth, type InCity, inventoryOf, type Line, openRevision, type Revision, stockOf } from "./records";
import { mayWrite, parkOf } from "./stock";

/**
 * Counts finished revisions and old marks together, since the cut comes after both are merged and
 * sorted.
 */
const MOST_IN_ARCHIVE = 12;

/**
 * Revision 7 at version 3 gives "7-3", so the tag changes with the version while the id stays.
 */
export const etagOf = ({ id, version }: Revision): string => `${id}-${version}`;

/** Without the photos: to attach one must not outdate the marks that wait on another device. */
export function lineBaseline(line: Line): InventoryBaseline {
  // The fields are named one by one, so a new field of the line stays out of the comparison until
  // it is added here. Name, category, serial and price are left out too: a baseline covers the
  // count and its mark.
  const { id, itemId, expected, actual, verdict, comment, checkedBy, checkedAt } = line;
  return {
    id,
    item_id: itemId,
    qty_expected: expected,
    qty_actual: actual,
    verdict,
    comment,
    checked_by: checkedBy,
    checked_at: checkedAt,
  };
}

/**
 * The status is derived from the presence of `finished`, so there is no second flag that could
 * disagree with it.
 */
function identityOf({ city, record }: InCity<Revision>) {
  return { id: record.id, city: city.code, month: record.month, status: record.finished ? "done" : "open" } as const;
}

/**
 * Carries the etag in place of the lines, so it goes out of date as soon as the version moves.
 * applyBaseline below does the reverse: it has the lines and no etag.
 */
export const revisionBaseline = (found: InCity<Revision>): InventoryBaseline => ({
  ...identityOf(found),
  etag: etagOf(found.record),
});

/** For a finish that brings the marks which wait before it: every line as the device knew it. */
export const applyBaseline = (found: InCity<Revision>): InventoryBaseline => ({
  ...identityOf(found),
  lines: found.record.lines.map(lineBaseline),
});

/** What a start compares: a wish from last month must not begin this month's. */
export const startBaseline = ({ city }: { city: City }): InventoryBaseline => ({
  city: city.code,
  month: currentMonth(city),
});

/**
 * Photos lie in one list per city, not on the line, so both ids have to match. The list is scanned
 * once for every line that is sent.
 */
export function photoCountOf(city: City, revision: Revision, { id }: Line): number {
  return inventoryOf(city).photos.filter(({ auditId, lineId }) => auditId === revision.id && lineId === id).length;
}

/**
 * The baseline is added only while the revision is open and the account may write, so a finished
 * line goes out without one.
 */
export function lineRecord(call: Call, { city, record }: InCity<Revision>, line: Line): InventoryRevisionLine {
  // `mark` gathers whatever is not named here, and just three of its fields are passed on below. A
  // new field of the line therefore does not reach the reply by itself.
  const { id, itemId, name, category, serial, expected, actual, verdict, priceMinor, ...mark } = line;
  const isOpen = !record.finished && mayWrite(call.account);
  return {
    id,
    item_id: itemId,
    name,
    category,
    serial,
    qty_expected: expected,
    qty_actual: actual,
    verdict,
    price_minor: priceMinor,
    comment: mark.comment,
    checked_by: mark.checkedBy,
    checked_at: mark.checkedAt,
    photo_count: photoCountOf(city, record, line),
    ...(isOpen && { _offlineCurrent: lineBaseline(line) }),
  };
}

/**
 * Counts are worked out anew from the lines at each call, whereas the losses are those recorded at
 * the finish. While the revision is open, losses are null and the two finish fields are empty
 * strings.
 */
export function revisionRecord(call: Call, found: InCity<Revision>): InventoryRevision {
  const { lines, startedBy, startedAt, finished } = found.record;
  // The same condition as in lineRecord, so the revision and its lines carry baselines together or
  // not at all. Change both at once.
  const isOpen = !finished && mayWrite(call.account);
  return {
    ...identityOf(found),
    lines: lines.map((line) => lineRecord(call, found, line)),
    counts: countsOf(lines),
    losses_minor: finished?.lossesMinor ?? null,
    etag: etagOf(found.record),
    started_by: startedBy,
    started_at: startedAt,
    finished_at: finished?.at ?? "",
    finished_by: finished?.by ?? "",
    note: "",
    ...(isOpen && { _offlineCurrent: revisionBaseline(found), _offlineApplyCurrent: applyBaseline(found) }),
  };
}

function archiveOf(city: City): RevisionSummary[] {
  const { revisions, oldMarks } = inventoryOf(city);
  const summaries = revisions.flatMap(({ id, month, lines, finished }): RevisionSummary[] =>
    finished
      ? [
          {
            id,
            month,
            finished_at: finished.at,
            finished_by: finished.by,
            counts: countsOf(lines),
            losses_minor: finished.lossesMinor,
          },
        ]
      : [],
  );
  // An old mark holds a month, a person and a time, so its row has neither id nor counts, and its
  // losses are null rather than zero.
  const ticked = oldMarks.map(({ month, by, at }) => ({ month, finished_at: at, finished_by: by, losses_minor: null }));
  // Comparing as text gives the order of time as long as both sources write the same fixed-width
  // form, year first. The spread makes a new array, so sorting leaves the stored lists alone.
  const newestFirst = [...summaries, ...ticked].sort((one, other) => other.finished_at.localeCompare(one.finished_at));
  return newestFirst.slice(0, MOST_IN_ARCHIVE);
}

function revisionReply(call: RequestCall, { city }: { city: City }): RevisionReply {
  const month = currentMonth(city);
  // An open revision takes precedence; the search by month serves when there is none, for example
  // to show this month's finished one. With neither, `audit` is null.
  const shown = openRevision(city) ?? inventoryOf(city).revisions.find((revision) => revision.month === month);
  return {
    ok: true,
    city: city.code,
    month,
    audit: shown ? revisionRecord(call, { city, record: shown }) : null,
    history: archiveOf(city),
    ...(mayWrite(call.account) && { offlineCurrent: startBaseline({ city }) }),
    offlineOperations: leaseOf(call, city),
  };
}

/**
 * By its id, of whichever city. One that the caller does not see is not there: a 403 would cost the device its copies.
 * Only a command that has waited is told that its record is elsewhere.
 */
export function namedRevision({ world, account, input }: Call, id: unknown): InCity<Revision> {
  // The id comes without a city, so the cities are searched in turn, and the one that holds the
  // record is returned with it for the later steps.
  for (const city of world.cities) {
    const record = inventoryOf(city).revisions.find((revision) => String(revision.id) === asText(id));
    if (record && (input.offlineProtocol !== undefined || seesCity(account, city))) return { city, record };
  }
  throw new Refusal(404, "Ревизия не найдена");
}

/**
 * An open revision is refused with a 404 as well, but only after namedRevision has found it, so
 * the two cases differ in their wording.
 */
function namedReport(call: Call): InCity<Revision> {
  const found = namedRevision(call, call.input.audit_id);
  if (!found.record.finished) throw new Refusal(404, "Эта ревизия ещё не завершена");
  return found;
}

/** For the archive, the director's board and, under its own address, the region. */
export const reportRead = {
  find: namedReport,
  // namedReport lets through finished revisions only, so revisionRecord adds no offline baselines
  // here.
  reply: (call: Call, found: InCity<Revision>): RevisionReportReply => ({
    ok: true,
    audit: revisionRecord(call, found),
  }),
};

/** A city's line in both overviews. */
export function overviewRow(city: City, month: string): InventoryAuditRow {
  // The row takes one of four shapes: no record, old mark, done or open. A revision of the month
  // wins over an old mark of the same month.
  const { revisions, oldMarks } = inventoryOf(city);
  const revision = revisions.find((each) => each.month === month);
  const oldMark = oldMarks.find((each) => each.month === month);
  const park = parkOf(stockOf(city));
  // The park value is turned into minor units, so 9500.5 becomes 950050; rounding removes the
  // remainder that fractions leave in floating point.
  const shared = {
    city: city.code,
    city_title: city.title,
    park_value_minor: Math.round(park.value * 100),
    items_no_price: park.unpriced,
  };
  if (!revision) {
    if (!oldMark) return { ...shared, status: "no_audit_record", done: false };
    return { ...shared, status: "legacy_done", done: true, finished_by: oldMark.by, finished_at: oldMark.at };
  }
  const { id, lines, finished } = revision;
  const { total, checked, diff, missing } = countsOf(lines);
  const counted = { ...shared, audit_id: id, counts: { total, checked, diff, missing }, done: Boolean(finished) };
  if (finished) {
    const { by, at, lossesMinor } = finished;
    // Losses that are not recorded count as 0 here, while revisionRecord gives null for them.
    return { ...counted, status: "done", finished_by: by, finished_at: at, losses_minor: lossesMinor ?? 0 };
  }
  const marked = lines.filter(({ checkedAt }) => checkedAt !== null);
  // The latest mark by text comparison; with equal times the later line wins because of `>=`.
  // Without any mark the result is undefined, and the two `last_` fields are left out.
  const last = marked.reduce<Line | undefined>(
    (latest, line) => ((line.checkedAt ?? "") >= (latest?.checkedAt ?? "") ? line : latest),
    undefined,
  );
  return {
    ...counted,
    status: "open",
    ...(last && { last_checked_by: last.checkedBy, last_checked_at: last.checkedAt ?? "" }),
  };
}

/**
 * The second route takes `find` and `reply` from reportRead and adds its own `who`, so the same
 * pair can serve another route with another right.
 */
export const revisionReads = [
  read("GET /api/inventory/audit", { who: isManagement, find: namedCity, reply: revisionReply }),
  read("GET /api/inventory/audit/history", { who: isManagement, ...reportRead }),
];
