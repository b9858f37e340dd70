/*
 * Turns stored galleries and photos into the shapes that the contracts promise. The row and the
 * review both draw on the same counts and the same baseline for offline use, so the two agree
 * about a gallery. Nothing here changes a record.
 */
import type { GalleryReviewPhoto, PortalGalleryReview, PortalGalleryRow } from "../../contracts/galleries";
import { sumOf } from "../../lib/domain/money";
import { timestamp } from "../ground/world";
import { canExtend, type FoundGallery, type Gallery, galleryBaseline, type Photo, sentBackCountOf } from "./records";

/**
 * The path names the gallery by its token, not by its id.
 */
export const photoUrl = ({ token }: Gallery, { file }: Photo) => `/api/g/${token}/photo/${file.id}`;

/** What a photo's review counts as, for the managers and the photographer alike. */
export function countsOf({ photos }: Pick<Gallery, "photos">) {
  // Unrated photos stay out of the average: ratings 4, 5, 2 and 0 give 11 / 3, not 11 / 4. With no
  // rating at all the average is null, which galleryRow turns into 0.
  const rated = photos.filter(({ rating }) => rating > 0);
  return {
    photoCount: photos.length,
    reviewedCount: photos.filter(({ rating, comment, status }) => rating || comment || status).length,
    selectedCount: photos.filter(({ selected }) => selected).length,
    resolvedCount: photos.filter(({ resolved }) => resolved).length,
    averageRating: rated.length ? sumOf(rated, ({ rating }) => rating) / rated.length : null,
  };
}

export function galleryRow(found: FoundGallery): PortalGalleryRow {
  const { id, title, token, amount, paid, workflowStatus, viewCount, downloadCount, extendedCount } = found.record;
  const { photoCount, reviewedCount, averageRating } = countsOf(found.record);
  return {
    id,
    title,
    token,
    expiresAt: timestamp(found.record.expiresAt),
    photoCount,
    amount,
    paid,
    workflowStatus,
    reviewedCount,
    sentBackCount: sentBackCountOf(found.record),
    averageRating: averageRating ?? 0,
    viewCount,
    downloadCount,
    canExtend: canExtend(found.record),
    extendedCount,
    clientKey: found.record.clientKey,
    offlineState: galleryBaseline(found),
  };
}

function orientationOf({ width, height }: Photo): GalleryReviewPhoto["orientation"] {
  // A missing or zero size leaves the orientation blank instead of calling the photo square.
  if (!width || !height) return "";
  return width === height ? "square" : width > height ? "landscape" : "portrait";
}

export function photoView(gallery: Gallery, photo: Photo): GalleryReviewPhoto {
  // Takes the stored file and decidedIn out of the reply. Whatever else a Photo has is passed on
  // by the spread, so a field added to Photo goes out too unless it is named here.
  const { file, decidedIn, ...review } = photo;
  const url = photoUrl(gallery, photo);
  // The key joins both ids, so the same file in two galleries gives two different keys.
  const names = { resourceKey: `gallery-photo:${gallery.id}:${file.id}`, galleryId: gallery.id, photoId: file.id };
  return {
    ...review,
    id: file.id,
    url,
    filename: file.name,
    orientation: orientationOf(photo),
    offlineMedia: { schema: 1, ...names, url, sha256: file.sha256, bytes: file.content.length, mime: file.type },
  };
}

export function galleryReview(found: FoundGallery): PortalGalleryReview {
  const { id, title, workflowStatus, photos } = found.record;
  const { selectedCount, resolvedCount } = countsOf(found.record);
  return {
    id,
    title,
    workflowStatus,
    selectedCount,
    resolvedCount,
    photos: photos.map((photo) => photoView(found.record, photo)),
    offlineState: galleryBaseline(found),
  };
}
