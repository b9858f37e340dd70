// A hiring list is prepared in at most three pages, which count only together: one snapshot, nothing twice or missing.
import type { SectionProof, WorksetStep } from "../../../contracts/workset";
import { ownUrl } from "../../../lib/net/request";
import { asRecord, asText, isCount, isRecord } from "../../../lib/parse";
import { areRows, type Fields, isText } from "../reads/shapes";
import type { WorksetContext } from "./context";
import { endOf, identityEnd, snapshotOf } from "./kept-rows";
import { PAGE_SIZE, plan } from "./plan";

/**
 * Three pages of PAGE_SIZE 100 make the 300 cards that the partial message below names in plain
 * text, so a change to either constant has to reach that text too.
 */
export const MAX_PAGES = 3;

export interface PreparationPage {
  reply: Fields;
  records: Fields[];
  total: number;
  snapshot: string;
  complete: boolean;
  /** Empty on the last page. */
  nextPath: string;
}

/**
 * Compares one stored reply with the request it should answer. A single mismatch gives undefined,
 * and hiringPages then drops the whole list, not just this page.
 */
export function preparationPage(
  reply: unknown,
  step: WorksetStep,
  { city }: WorksetContext,
): PreparationPage | undefined {
  if (!isRecord(reply) || reply.ok !== true || reply.city !== city || "offlineSavedAt" in reply) return undefined;
  const about = asRecord(reply.offlinePreparation);
  const asked = ownUrl(step.path)?.searchParams;
  const entity = step.id === "leads" ? "lead" : "interview";
  // The reply has to echo the dates and limit of the step's own path. The comparison is strict, so
  // a limit of "100" as text would fail.
  const expected = {
    protocol: 1,
    entity,
    city,
    active: true,
    from: asked?.get("from"),
    to: asked?.get("to"),
    limit: PAGE_SIZE,
  };
  if (Object.entries(expected).some(([key, value]) => about[key] !== value)) return undefined;

  const { total, hasMore, complete, snapshot, nextCursor } = about;
  const records = reply[step.id];
  const hasCursor = isText(nextCursor) && nextCursor !== "" && nextCursor.length <= 2048;
  // The two paging fields have to agree: hasMore true needs a non-empty cursor of at most 2048
  // characters, false needs exactly null.
  if (hasMore === true ? !hasCursor : hasMore !== false || nextCursor !== null) return undefined;
  if (!isCount(total) || typeof complete !== "boolean" || !isText(snapshot) || !/^[0-9a-f]{64}$/.test(snapshot))
    return undefined;
  if (!areRows(records) || records.length > PAGE_SIZE) return undefined;
  // step.path is the first page's path, so a new cursor replaces the previous one instead of
  // piling up. A plain & is enough because that path already has a query.
  const nextPath = hasCursor ? `${step.path}&cursor=${encodeURIComponent(nextCursor)}` : "";
  return { reply, records, total, snapshot, complete, nextPath };
}

/**
 * For the first page pages[0] is still undefined, so the default compares the page with itself and
 * it passes.
 */
export function isSameList(page: PreparationPage, first: PreparationPage = page): boolean {
  return page.snapshot === first.snapshot && page.total === first.total;
}

export async function hiringPages(
  step: WorksetStep,
  context: WorksetContext,
): Promise<(SectionProof & { payload: Fields }) | null> {
  let expiresAt = await identityEnd(context);
  if (!expiresAt) return null;
  let savedAt = Number.POSITIVE_INFINITY;
  const pages: PreparationPage[] = [];
  for (let path = step.path; path && pages.length < MAX_PAGES; ) {
    const row = await snapshotOf(path, context);
    const page = preparationPage(row?.payload, step, context);
    if (row?.personalScope !== context.scope || !page || !isSameList(page, pages[0])) return null;
    // A single page must call itself complete, and each page of a longer list must not. A page
    // with a successor must also be full: 99 records followed by a cursor reject the list.
    if (page.complete !== (!page.nextPath && !pages.length) || (page.nextPath && page.records.length !== PAGE_SIZE))
      return null;
    // The list is as old as its oldest page and ends with whichever ends first, a page or the
    // identity.
    savedAt = Math.min(savedAt, row.savedAt);
    expiresAt = Math.min(expiresAt, endOf(row));
    pages.push(page);
    path = page.nextPath;
  }

  const last = pages.at(-1);
  const records = pages.flatMap((page) => page.records);
  const count = records.length;
  // Ids that read as empty are left out of the set, so a record without one fails here just as a
  // duplicate does.
  if (!last || new Set(records.map(({ id }) => asText(id)).filter(Boolean)).size !== count) return null;
  // While a next page remains, 300 of 400 pass; with none left, 120 of 121 are refused.
  if (last.nextPath ? count > last.total : count !== last.total) return null;
  const partial = last.nextPath && `Сохранено ${count} из ${last.total}; предел подготовки — 300 карточек`;
  const offlinePreparation = { ...asRecord(last.reply.offlinePreparation), complete: !partial, preparedCount: count };
  const payload = { ...last.reply, [step.id]: records, offlineSavedAt: savedAt, offlinePreparation };
  return { savedAt, expiresAt, count, partial, payload };
}

function countByStatus(leads: unknown): Record<string, number> {
  const counts = new Map<string, number>();
  for (const { status } of areRows(leads) ? leads : [])
    counts.set(asText(status), (counts.get(asText(status)) ?? 0) + 1);
  return Object.fromEntries(counts);
}

/** Stands in only for a city's whole, unfiltered list. */
export async function hiringSaved(path: string, context: WorksetContext | undefined): Promise<Response | null> {
  const url = ownUrl(path);
  // The query must be the city and nothing else, so an added filter or cursor gives null.
  if (!context || !url || String(url.searchParams) !== String(new URLSearchParams({ city: context.city }))) return null;
  const step = plan(context).find(({ id, kind }) => kind === "hrprep" && url.pathname === `/api/${id}`);
  const { payload } = (step && (await hiringPages(step, context).catch(() => null))) ?? {};
  if (!payload) return null;
  const counts = step?.id === "leads" && { counts: countByStatus(payload.leads) };
  return Response.json({ ...payload, ...counts }, { headers: { "X-Tarkel-Offline": "1" } });
}
