/*
 * Downloads the change history of one filter page by page and saves it as a single read that
 * auditSavedPage can cut up again. Each page is checked against those before it, and the next
 * offset is the number of events gathered so far. A lost connection after the first page keeps
 * what has been loaded, with a reason for the early end, while an inconsistent page throws and
 * nothing is saved.
 */
import type { AuditPeriodProgress, OfflineCapabilityLease } from "../../../contracts/offline-operations";
import type { Reply } from "../../../contracts/reply";
import { isSavedCopy } from "../../../lib/net/api";
import { serverNow } from "../../../lib/net/server-clock";
import { asRecord, asRecords, isCount } from "../../../lib/parse";
import { AUDIT_FEED, auditFilter, LARGEST_PAGE } from "./audit-pages";
import { canRead, demand, guard } from "./host";
import { isLease } from "./leases";
import { read } from "./read";
import { keepRead, newRead, pathOf } from "./store";

/**
 * Forty pages of 500 give the 20,000 records named in the closing message.
 */
const MOST_PAGES = 40;

interface Period {
  first: Reply;
  lease: OfflineCapabilityLease;
  boundaryMaxId: number;
  total: number;
  events: Record<string, unknown>[];
}

/**
 * Later pages repeat the boundary that the first one returned, so that they all refer to the same
 * state of the log.
 */
function pagePath(filter: string, offset: number, boundaryMaxId?: number): string {
  const paging = `limit=${LARGEST_PAGE}&offset=${offset}`;
  const boundary = boundaryMaxId === undefined ? "" : `&boundaryMaxId=${boundaryMaxId}`;
  return `${AUDIT_FEED}?${filter && `${filter}&`}${paging}${boundary}`;
}

/** The page, or why the period ends before it. Without a first page there is nothing to save, and that is an error. */
async function readPage(filter: string, period: Period | undefined): Promise<Reply | string> {
  let response: Response;
  let reply: Reply;
  try {
    response = await read(pagePath(filter, period?.events.length ?? 0, period?.boundaryMaxId));
    reply = asRecord(await response.json());
  } catch (error) {
    if (period) return "Подключение прервалось";
    throw error;
  }
  // A saved copy is turned down even though it looks successful: the period must be built from
  // live replies.
  if (response.ok && reply.ok === true && !isSavedCopy({ response, reply })) return reply;
  if (period) return "Загрузка прервана";
  throw new Error(reply.error || "Для загрузки периода нужно подключение");
}

function withPage(period: Period | undefined, page: Reply): Period {
  const { offlineOperations: lease, boundaryMaxId, total } = page;
  // The first page sets the boundary and total. If either differs later, the offsets no longer
  // describe one list, and joining the pages could skip or repeat events.
  const isSameLog = !period || (boundaryMaxId === period.boundaryMaxId && total === period.total);
  if (!isLease(lease) || !isCount(boundaryMaxId) || !isCount(total) || !Array.isArray(page.events) || !isSameLog) {
    throw new Error("Граница журнала изменилась. Повторите загрузку периода");
  }
  const events = [...(period?.events ?? []), ...page.events.map(asRecord)];
  // A null id becomes undefined, so the check below catches missing ids as well as repeated ones.
  const ids = new Set(events.map(({ id }) => id ?? undefined));
  if (ids.size !== events.length || ids.has(undefined)) throw new Error("Нарушен порядок страниц журнала");
  // The server's next offset must equal the count gathered here, for example 1,000 after two full
  // pages.
  if (page.nextOffset !== events.length) throw new Error("Сервер не подтвердил страницу журнала");
  // The earliest expiry of all pages applies, so the saved period never outlasts any lease it was
  // read under.
  const expiresAt = Math.min(lease.expiresAt, period?.lease.expiresAt ?? Number.POSITIVE_INFINITY);
  return {
    first: period?.first ?? page,
    lease: { ...(period?.lease ?? lease), expiresAt },
    boundaryMaxId,
    total,
    events,
  };
}

function progressOf({ events, total }: Period): AuditPeriodProgress {
  return { loaded: events.length, total, complete: events.length >= total };
}

/** Keeps the whole change history of one filter for reading without a network. */
export async function saveAuditPeriod(input: string, onProgress?: (progress: AuditPeriodProgress) => void) {
  const filter = auditFilter(pathOf(input) ?? "");
  if (filter === undefined || !canRead()) throw new Error("Откройте историю с подключением");
  const holds = guard();
  let period: Period | undefined;
  let earlyEnd = "";
  // Stops at the page cap, at an early end or once the total is reached. The first pass runs with
  // no period yet.
  for (let pages = 0; pages < MOST_PAGES && !earlyEnd && !(period && progressOf(period).complete); pages++) {
    const page = await readPage(filter, period);
    // Checked after the wait, before the page is joined to the period or reported as progress.
    demand(holds);
    if (typeof page === "string") {
      earlyEnd = page;
      break;
    }
    period = withPage(period, page);
    onProgress?.(progressOf(period));
    // Without this an empty page would leave the offset where it was, and the same request would
    // repeat up to the cap. An empty history also comes here, yet counts as complete, so its
    // reason stays blank.
    if (!asRecords(page.events).length) earlyEnd = "Сервер вернул неполный период";
  }
  // The lease may have run out during a long download, so it is compared with the server's clock
  // just before saving.
  if (!period || !holds() || period.lease.expiresAt <= serverNow()) throw new Error("Срок сохранённого доступа истёк");

  const { first, lease, boundaryMaxId, events } = period;
  const { loaded, total, complete } = progressOf(period);
  const completeness = { boundaryMaxId, total, offset: 0, loadedThrough: loaded, pageComplete: complete };
  const value = {
    ...first,
    events,
    nextOffset: loaded,
    hasMore: !complete,
    _offlinePeriod: true,
    offlineOperations: lease,
    completeness,
  };
  // Saved under offset 0 and its boundary. auditFilter drops the paging parameters, so a request
  // for any page of this filter can find the row.
  await keepRead(newRead(pagePath(filter, 0, boundaryMaxId), value, lease.expiresAt), holds);
  const reason = complete ? "" : earlyEnd || "Достигнут предел 20 000 записей; выберите меньший период";
  return { loaded, total, complete, reason };
}
