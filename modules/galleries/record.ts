// A gallery as the managers' list shows it, and which of them it shows.

import type { GalleryBaseline, GalleryWorkflow, ManagerGallery } from "../../contracts/galleries";
import type { OfflineCapabilityLease } from "../../contracts/offline-operations";
import type { Reply } from "../../contracts/reply";
import { WORKFLOWS } from "../../lib/domain/gallery-workflows";
import { HOUR_MS } from "../../lib/durations";
import { serverNow } from "../../lib/net/server-clock";
import { asNumber, asRecord, asText, firstText, isRecord } from "../../lib/parse";
import type { Tone } from "../../lib/screen/look/tone";
import { safeAddress } from "../../lib/screen/photo-review/record";

/**
 * The same number asks the server for rows and serves as isCut's threshold. Were the two to
 * differ, a list that the limit has shortened could pass for a whole one.
 */
const MOST_LISTED = 200;
export const LIST_PATH = `/api/galleries/active?limit=${MOST_LISTED}`;
export const LIST_FAILURE = "Не удалось загрузить галереи";

/**
 * Shared by the "expiring" filter and by the red tone of expiryMeta, so that the galleries the
 * filter keeps are the ones marked "bad".
 */
const CLOSES_SOON_HOURS = 12;

/**
 * An own-key test, so an inherited name such as "toString" is refused. setWorkflow relies on it
 * before it looks the status up in WORKFLOWS.
 */
export const isWorkflow = (value: string): value is GalleryWorkflow => Object.hasOwn(WORKFLOWS, value);

export interface ListView {
  filter: string;
  /** A city's code, or "all". */
  city: string;
  sort: string;
  search: string;
}

export const ALL: ListView = { filter: "all", city: "all", sort: "expires", search: "" };

/**
 * Zero counts as missing too: an amount or an average rating of 0 comes out as null.
 */
const orNone = (value: unknown) => asNumber(value) || null;

/** Servers word a row in two ways. `photoCount` is that of the photos that came with it. */
export function parseGallery(value: unknown, photoCount = 0): ManagerGallery {
  const row = asRecord(value);
  const token = asText(row.token).trim();
  // A row without an id goes by its token, and the review address below is then built from that
  // token.
  const id = asText(row.id) || token;
  const city = firstText(row.city, row.cityCode, row.city_code);
  // Passed on below only if its `gallery` is a record, because the drafts read
  // `gallery.reviewRevision` from it without a further check.
  const { offlineState } = row;
  const answer = asRecord(row.answer);
  const photoId = asText(answer.photoId);
  // Optional parts are spread in, so a row that lacks them has no such key at all. The
  // "unreviewed" filter depends on that: it takes a defined `answer` for a reply that waits.
  return {
    id,
    token,
    title: asText(row.title) || "Галерея без названия",
    photographer: firstText(row.photographer, row.employeeName, row.employee_name),
    city,
    cityTitle: firstText(row.cityTitle, row.city_title) || city,
    amount: orNone(row.amount),
    paid: Boolean(row.paid),
    createdAt: firstText(row.createdAt, row.created_at),
    expiresAt: firstText(row.expiresAt, row.expires_at),
    photoCount: asNumber(row.photoCount ?? row.photo_count, photoCount),
    reviewedCount: asNumber(row.reviewedCount ?? row.reviewed_count),
    selectedCount: asNumber(row.selectedCount),
    resolvedCount: asNumber(row.resolvedCount),
    averageRating: orNone(row.averageRating),
    ...(photoId && { answer: { photoId, body: asText(answer.body), count: asNumber(answer.count) } }),
    workflowStatus: (firstText(row.workflowStatus, row.workflow_status) || "new") as GalleryWorkflow,
    url: safeAddress(row.url) || (token && `/g/${encodeURIComponent(token)}`),
    reviewUrl: safeAddress(row.reviewUrl ?? row.review_url) || `/api/galleries/${encodeURIComponent(id)}/review`,
    downloadUrl: safeAddress(row.downloadUrl ?? row.download_url),
    coverUrl: safeAddress(row.coverUrl ?? row.cover_url),
    ...(isRecord(asRecord(offlineState).gallery) && { offlineState: offlineState as GalleryBaseline }),
    ...(isRecord(row._offlineOperations) && {
      _offlineOperations: row._offlineOperations as unknown as OfflineCapabilityLease,
    }),
  };
}

export function parseGalleries(reply: Reply): ManagerGallery[] {
  const rows = reply.galleries ?? reply.items;
  // A reply without a list is a failure to load, and must not look like a manager who has no
  // galleries.
  if (!Array.isArray(rows)) throw new Error(LIST_FAILURE);
  // Entries that are not records are dropped. The arrow keeps map's index from landing in
  // `photoCount`.
  return rows.filter(isRecord).map((row) => parseGallery(row));
}

/** Infinite without a readable time. */
function hoursLeft({ expiresAt }: Pick<ManagerGallery, "expiresAt">, now = serverNow()): number {
  const end = Date.parse(expiresAt);
  // A past end is clamped to 0, which isActive needs. An end 90 minutes ahead gives 1.5.
  return Number.isNaN(end) ? Number.POSITIVE_INFINITY : Math.max(0, end - now) / HOUR_MS;
}

/** Whoever looks for one that is missing must not think that it was never made. */
export const isCut = (galleries: readonly ManagerGallery[]) => galleries.length >= MOST_LISTED;
export const isActive = (gallery: ManagerGallery) => hoursLeft(gallery) > 0;
/**
 * An ended gallery, with 0 hours left, passes as well; one without an end does not.
 */
export const closesSoon = (gallery: ManagerGallery) => hoursLeft(gallery) <= CLOSES_SOON_HOURS;

export function expiryMeta(
  gallery: Pick<ManagerGallery, "expiresAt">,
  now = serverNow(),
): readonly [label: string, tone: Tone] {
  const hours = hoursLeft(gallery, now);
  // Has to come first: infinity would fall through to the last line and be printed as a number of
  // days.
  if (hours === Number.POSITIVE_INFINITY) return ["Без срока", "muted"];
  // Parts are rounded up: 0.4 hours reads as 24 minutes, 12.5 hours as 13 in the "warn" tone, and
  // 30 hours as 2 days.
  if (hours < 1) return [`${Math.max(1, Math.ceil(hours * 60))} мин`, "bad"];
  if (hours < 24) return [`${Math.ceil(hours)} ч`, hours <= CLOSES_SOON_HOURS ? "bad" : "warn"];
  return [`${Math.ceil(hours / 24)} дн`, "muted"];
}

/**
 * There is no entry for "all". A filter without an entry lets each gallery through, by the `??
 * true` in shownGalleries.
 */
const FILTERS: Readonly<Record<string, (gallery: ManagerGallery) => boolean>> = {
  photos: ({ photoCount }) => photoCount > 0,
  expiring: closesSoon,
  // A gallery with 10 of 10 photos reviewed is still listed here while it carries an answer.
  unreviewed: ({ reviewedCount, photoCount, answer }) => reviewedCount < photoCount || answer !== undefined,
  changes: ({ workflowStatus }) => workflowStatus === "changes",
  ready: ({ workflowStatus }) => workflowStatus === "ready" || workflowStatus === "done",
};

const SORTS: Readonly<Record<string, (one: ManagerGallery, other: ManagerGallery) => number>> = {
  photos: (one, other) => other.photoCount - one.photoCount,
  // An unreadable creation time counts as 0, which puts the gallery behind those dated after 1970.
  newest: (one, other) => (Date.parse(other.createdAt) || 0) - (Date.parse(one.createdAt) || 0),
  // Two without an end are equal, and infinity less infinity is no number.
  expires: (one, other) => hoursLeft(one) - hoursLeft(other) || 0,
};

const foldedSearch = (text: string) => text.trim().toLocaleLowerCase("ru-RU");

export function shownGalleries(galleries: readonly ManagerGallery[], view: ListView): ManagerGallery[] {
  const wanted = foldedSearch(view.search);
  const fits = (gallery: ManagerGallery) =>
    (view.city === "all" || gallery.city === view.city) &&
    (FILTERS[view.filter]?.(gallery) ?? true) &&
    foldedSearch([gallery.title, gallery.photographer, gallery.cityTitle].join(" ")).includes(wanted);
  // filter has made a new array, so sorting in place leaves the caller's list alone.
  return galleries.filter(fits).sort(SORTS[view.sort]);
}

/** Each city of the list with its title, in the order of the titles. */
export function citiesOf(galleries: readonly ManagerGallery[]): [code: string, title: string][] {
  // If a code comes with different titles, the last one in the list wins.
  const titles = new Map(galleries.map(({ city, cityTitle }) => [city, cityTitle]));
  // Galleries without a city were gathered under the empty code, which is no choice to offer.
  titles.delete("");
  return [...titles].sort(([, one], [, other]) => one.localeCompare(other, "ru"));
}

/**
 * The address may be a bare path such as "/g/abc", which is no use outside the site until it has
 * the origin.
 */
export const publicUrl = ({ url }: ManagerGallery) => new URL(url, location.origin).href;
