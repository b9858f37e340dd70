/*
 * Answers a request for one page of the change history out of rows saved on the device. The
 * request is reduced to its filter, matched against saved periods with the same filter, and the
 * requested slice is cut from the latest match. Undefined means that no saved period can serve the
 * page.
 */
import type { OperationRead } from "../../../contracts/offline-operations";
import { pathName } from "../../../lib/domain/offline-catalogue";
import { asNumber, asRecord, asRecords, asText, isCount } from "../../../lib/parse";

/** Pages of the change history cut from a period that was saved whole. */

export const AUDIT_FEED = "/api/audit";
export const LARGEST_PAGE = 500;

const isAuditFeed = (path: string) => pathName(path) === AUDIT_FEED;
const queryOf = (path: string) => new URLSearchParams(path.slice(AUDIT_FEED.length));

/** What is looked for, apart from the paging. */
export function auditFilter(path: string): string | undefined {
  if (!isAuditFeed(path)) return undefined;
  const query = queryOf(path);
  for (const name of ["offset", "limit", "boundaryMaxId"]) query.delete(name);
  // Sorted so that the same parameters in another order still give the same filter.
  query.sort();
  return query.toString();
}

export function auditSavedPage(path: string, rows: readonly OperationRead[]): OperationRead | undefined {
  const filter = auditFilter(path);
  const query = queryOf(path);
  const offset = Number(query.get("offset") ?? 0);
  const limit = Number(query.get("limit") ?? 100);
  if (filter === undefined || !isCount(offset) || !isCount(limit) || limit < 1 || limit > LARGEST_PAGE)
    return undefined;
  const boundary = query.get("boundaryMaxId");

  const [period] = rows
    .filter(({ path, value }) => {
      if (!value._offlinePeriod || auditFilter(path) !== filter) return false;
      if (boundary !== null && boundary !== asText(value.boundaryMaxId)) return false;
      const { length } = asRecords(value.events);
      // An offset right at the end gets an empty page, but only if the period was saved to its
      // end; otherwise the rows beyond it are unknown.
      return offset < length || (offset === length && !value.hasMore);
    })
    .sort((a, b) => b.savedAt - a.savedAt);
  if (!period) return undefined;

  const events = asRecords(period.value.events).slice(offset, offset + limit);
  const nextOffset = offset + events.length;
  // Measured against the full total, not the saved rows. With 1,000 of 1,500 saved, offset 900 and
  // limit 500 give 100 events, nextOffset 1,000 and more to come.
  const hasMore = nextOffset < asNumber(period.value.total);
  const completeness = {
    ...asRecord(period.value.completeness),
    offset,
    loadedThrough: nextOffset,
    pageComplete: !hasMore,
  };
  return { ...period, value: { ...period.value, events, nextOffset, hasMore, completeness } };
}
