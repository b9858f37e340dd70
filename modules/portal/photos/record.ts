/*
 * Turns the rows of the galleries reply, or of the device's copy, into the Gallery objects that
 * the cards show, and words their state for the photographer. Both sources pass through
 * parseGallery, so later code can rely on text ids, numeric counts and a key. The labels are
 * worked out from those fields and the server's time whenever they are asked for, and nothing is
 * kept here.
 */
import type { PortalGalleryRow } from "../../../contracts/galleries";
import type { Reply } from "../../../contracts/reply";
import { localGalleryId } from "../../../lib/domain/own-writes";
import { serverNow } from "../../../lib/net/server-clock";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import type { Tone } from "../../../lib/screen/look/tone";
import { pluralize } from "../../../lib/text";

export const GALLERIES_PATH = "/api/my/galleries";
export const LIST_FAILURE = "Не удалось загрузить галереи";

/**
 * The undefined in the type makes callers deal with a status that is not in this table.
 */
export const WORKFLOWS: Readonly<Record<string, readonly [label: string, tone: Tone] | undefined>> = {
  new: ["Новая", "muted"],
  reviewing: ["На разборе", "info"],
  changes: ["Нужны правки", "warn"],
  ready: ["Готова", "good"],
  done: ["Завершена", "good"],
};

/** A gallery as its card shows it. */
export interface Gallery extends PortalGalleryRow {
  /** Stays the same when a gallery that waited gets its id, so that its card and upload go on. */
  key: string;
  /** Photos that are still on this device. */
  waitingPhotos: number;
}

/**
 * Only the id is encoded. The rest is added as it is, so callers must encode their own parts: id
 * "7" with "/photos" gives /api/my/galleries/7/photos.
 */
export const galleryPath = (id: string, rest = "") => `${GALLERIES_PATH}/${encodeURIComponent(id)}${rest}`;

/**
 * The key prefers clientKey even when the row already has a server id. Using the id then would
 * change the key on arrival.
 */
export const keyOf = ({ id, clientKey }: PortalGalleryRow) => (clientKey ? localGalleryId(clientKey) : id);

/** Of the server's list, or of the device's copy. Ids are texts, also where they come as numbers. */
export function parseGallery(row: Record<string, unknown>, waitingPhotos = 0): Gallery {
  // The raw row is spread first so that the converted fields win. Fields not named here pass
  // through unchecked.
  const gallery = {
    ...row,
    id: asText(row.id),
    title: asText(row.title),
    token: asText(row.token),
    expiresAt: asText(row.expiresAt),
    photoCount: asNumber(row.photoCount),
    reviewedCount: asNumber(row.reviewedCount),
    sentBackCount: asNumber(row.sentBackCount),
    averageRating: asNumber(row.averageRating),
  };
  return { ...gallery, key: keyOf(gallery), waitingPhotos };
}

export function parseGalleries({ galleries = [] }: Reply): Gallery[] {
  // A reply without the field counts as an empty list, but null or an object is a failed load.
  if (!Array.isArray(galleries)) throw new Error(LIST_FAILURE);
  // The arrow keeps map's index from being taken for waitingPhotos.
  return asRecords(galleries).map((row) => parseGallery(row));
}

export const titleOf = ({ title }: Pick<Gallery, "title">) => title.trim() || "Галерея";
/**
 * An unreadable date gives NaN, which compares as false, so such a gallery does not count as
 * expired.
 */
export const isExpired = (expiresAt: string, now = serverNow()) => Date.parse(expiresAt) <= now;

export function galleryExpiryLabel(expiresAt: string, now = serverNow()): string {
  const minutes = Math.floor((Date.parse(expiresAt) - now) / 60_000);
  if (Number.isNaN(minutes)) return "";
  // Compared in milliseconds, not by the rounded minutes, which are already 0 during the last
  // minute.
  if (isExpired(expiresAt, now)) return "истекла";
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (days) return `ещё ${days} ${pluralize(days, "день", "дня", "дней")} ${hours % 24}\u00a0ч`;
  return hours ? `ещё ${hours}\u00a0ч` : `ещё ${minutes}\u00a0мин`;
}

export function clientState({ viewCount = 0, downloadCount = 0 }: Partial<Gallery>): [label: string, tone: Tone] {
  // Downloads are tested first: two views and one download read as downloaded.
  if (downloadCount > 0) return [downloadCount > 1 ? `скачана · ${downloadCount}` : "скачана", "good"];
  if (viewCount > 1) return [`просмотрена · ${viewCount}`, "violet"];
  return viewCount === 1 ? ["открыта", "info"] : ["не открывали", "muted"];
}
