// A gallery's photos, whatever their server leaves out. Ids are texts, also where they come as numbers.
import type { GalleryAnnotation, GalleryReviewPhoto, PhotoStatus } from "../../../contracts/galleries";
import type { GalleryPhotoMedia } from "../../../contracts/stored-files";
import { asNumber, asRecords, asText, isRecord } from "../../parse";

/**
 * Names the case of a proposal that is kept while the original gallery has yet to be loaded over
 * the network.
 */
export const NO_BASELINE = "Сначала загрузите исходную галерею с интернетом. Предложение сохранено";

type Fields = Record<string, unknown>;

/** Of this site or of the web: a link leads to nothing else. */
export function safeAddress(value: unknown): string {
  // The trim comes first because the pattern is anchored at the start: a leading space would
  // otherwise refuse a good address.
  const address = asText(value).trim();
  return /^(\/(?!\/)|https?:\/\/)/i.test(address) ? address : "";
}

function parseMark({ kind, x, y, w, h, note, color }: Fields): GalleryAnnotation {
  // A kind other than "point" becomes a rectangle. Fractions are not limited here; markHtml clamps
  // x and y to 0–1 when it draws.
  return {
    kind: kind === "point" ? "point" : "rect",
    x: asNumber(x),
    y: asNumber(y),
    w: asNumber(w),
    h: asNumber(h),
    note: asText(note),
    color: asText(color),
  };
}

function parsePhoto(photo: Fields, place: number, token: string): GalleryReviewPhoto {
  // Without an id the zero-based place stands in, so the first photo gets "0" but the name "Фото
  // 1". Such an id holds only while the order of the list does.
  const id = asText(photo.id) || String(place);
  // An empty token leaves this empty, and then a photo without a usable address gets url "".
  // Encoding keeps an id such as "a/b" within one path segment.
  const ownAddress = token && `/api/g/${encodeURIComponent(token)}/photo/${encodeURIComponent(id)}`;
  const flags = Array.isArray(photo.qualityFlags) ? photo.qualityFlags : [];
  // The casts of status, orientation and offlineMedia check no values. Drawing code has to bear
  // unknown ones, as photoStatus does by falling back to the entry for "".
  return {
    id,
    url: safeAddress(photo.url) || ownAddress,
    filename: asText(photo.filename) || `Фото ${place + 1}`,
    rating: asNumber(photo.rating),
    status: asText(photo.status) as PhotoStatus,
    selected: Boolean(photo.selected),
    resolved: Boolean(photo.resolved),
    comment: asText(photo.comment),
    width: asNumber(photo.width),
    height: asNumber(photo.height),
    orientation: asText(photo.orientation) as GalleryReviewPhoto["orientation"],
    qualityFlags: flags.map((flag) =>
      isRecord(flag) ? { code: asText(flag.code), label: asText(flag.label) } : asText(flag),
    ),
    annotations: asRecords(photo.annotations).map(parseMark),
    messages: asRecords(photo.messages).map(({ role, author, body, createdAt }) => ({
      role: role === "photographer" ? role : "manager",
      author: asText(author),
      body: asText(body),
      createdAt: asText(createdAt),
    })),
    reviewedAt: asText(photo.reviewedAt),
    reviewedBy: asText(photo.reviewedBy),
    ...(isRecord(photo.offlineMedia) && { offlineMedia: photo.offlineMedia as unknown as GalleryPhotoMedia }),
  };
}

/** By the gallery's token a photo is found that comes without an address. */
export function parsePhotos(photos: unknown, token: string): GalleryReviewPhoto[] {
  return asRecords(photos).map((photo, place) => parsePhoto(photo, place, token));
}
