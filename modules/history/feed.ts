// The feed: pages cut at one state of the log, which a quiet reload never shortens.
import type { AuditCapabilities, AuditEvent, AuditFacets } from "../../contracts/history";
import type { Reply } from "../../contracts/reply";
import { exchange, isSavedCopy, type Transport } from "../../lib/net/api";
import { asNumber, asRecord, asRecords, isRecord } from "../../lib/parse";
import { createRead, type Read, type ReadHost } from "../../lib/screen/read";
import type { ReadStatus } from "../../lib/screen/read-notice";

export interface Feed {
  /** As the server sent them, newest first. Merging is done over the whole list. */
  events: AuditEvent[];
  total: number;
  nextOffset: number;
  hasMore: boolean;
  /** The newest event that the first page was cut from. */
  boundaryMaxId: number | undefined;
  facets: Partial<AuditFacets>;
  capabilities: Partial<AuditCapabilities>;
}

const PAGE = 60;
const LARGEST_PAGE = 500;
const FAILURE = "Не удалось загрузить историю";

export function parseFeed(reply: Reply): Feed {
  if (!Array.isArray(reply.events)) throw new Error(FAILURE);
  const events = reply.events.filter(isRecord) as unknown as AuditEvent[];
  const total = asNumber(reply.total);
  const nextOffset = asNumber(reply.nextOffset, asNumber(reply.offset) + reply.events.length);
  return {
    events,
    total,
    nextOffset,
    hasMore: typeof reply.hasMore === "boolean" ? reply.hasMore : nextOffset < total,
    boundaryMaxId: typeof reply.boundaryMaxId === "number" ? reply.boundaryMaxId : undefined,
    facets: asRecord(reply.facets),
    capabilities: asRecord(reply.capabilities),
  };
}

interface Page {
  limit?: number;
  offset?: number;
  boundaryMaxId?: number;
}

function pageUrl(filter: string, { limit = PAGE, offset = 0, boundaryMaxId }: Page = {}): string {
  const boundary = boundaryMaxId === undefined ? "" : `&boundaryMaxId=${boundaryMaxId}`;
  return `/api/audit?${filter && `${filter}&`}limit=${limit}&offset=${offset}${boundary}`;
}

interface FeedOptions {
  filter(): string;
  paint(): void;
  onStatus(status: ReadStatus): void;
}

export function createFeed(host: ReadHost & { transport: Transport }, { filter, ...options }: FeedOptions): Read<Feed> {
  /** What was paged in stays. While the log stands still, it is still true and is not asked for again. */
  async function asLongAsShown(first: Reply, signal: AbortSignal): Promise<Reply> {
    const shown = read.data;
    if (!shown || read.status.loading === "more" || !Array.isArray(first.events)) return first;
    let { events, nextOffset, hasMore, boundaryMaxId, total } = parseFeed(first);
    // What is new stands on top, and pushes nothing out at the end.
    const wanted = shown.nextOffset + Math.max(0, total - shown.total);
    if (boundaryMaxId !== undefined && boundaryMaxId === shown.boundaryMaxId && nextOffset < wanted) {
      return {
        ...first,
        events: [...events, ...shown.events.slice(events.length)],
        nextOffset: wanted,
        hasMore: shown.hasMore,
      };
    }
    while (hasMore && nextOffset < wanted) {
      const limit = Math.min(LARGEST_PAGE, wanted - nextOffset);
      const url = pageUrl(filter(), { limit, offset: nextOffset, boundaryMaxId });
      const answer = await exchange(host.transport, url, { cache: "no-store", signal });
      // A shorter list would lose the person's place, so rather the one that is shown stays.
      if (!answer.response.ok || !answer.reply.ok || (isSavedCopy(answer) && !("offlineSavedAt" in first))) {
        throw new Error(answer.reply.error || FAILURE);
      }
      const page = parseFeed(answer.reply);
      if (page.nextOffset <= nextOffset) break;
      events = [...events, ...page.events];
      ({ nextOffset, hasMore } = page);
    }
    return { ...first, events, nextOffset, hasMore };
  }

  const read = createRead<Feed>(host, {
    ...options,
    url: () => pageUrl(filter()),
    parse: parseFeed,
    complete: asLongAsShown,
    pages: {
      next: ({ hasMore, nextOffset, boundaryMaxId }) =>
        hasMore ? pageUrl(filter(), { offset: nextOffset, boundaryMaxId }) : undefined,
      join: (data, page) => ({
        ...page,
        events: [...data.events, ...page.events],
        facets: asRecords(page.facets.entityGroups).length ? page.facets : data.facets,
      }),
    },
    failure: FAILURE,
    skeletonLines: 5,
  });
  return read;
}
