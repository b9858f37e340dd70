import type { GalleryReviewPhoto, PortalGalleryReview, PortalGalleryRow } from "../../contracts/galleries";
import { timestamp } from "../ground/world";
import { canExtend, type FoundGallery, type Gallery, galleryBaseline, type Photo } from "./records";

export const photoUrl = ({ token }: Gallery, { file }: Photo) => `/api/g/${token}/photo/${file.id}`;

export function galleryRow(found: FoundGallery): PortalGalleryRow {
  const { id, title, token, amount, paid, workflowStatus, viewCount, downloadCount, extendedCount, photos } =
    found.record;
  const ratings = photos.map(({ rating }) => rating).filter(Boolean);
  return {
    id,
    title,
    token,
    expiresAt: timestamp(found.record.expiresAt),
    photoCount: photos.length,
    amount,
    paid,
    workflowStatus,
    reviewedCount: photos.filter(({ reviewedAt }) => reviewedAt).length,
    averageRating: ratings.reduce((sum, rating) => sum + rating, 0) / (ratings.length || 1),
    viewCount,
    downloadCount,
    canExtend: canExtend(found.record),
    extendedCount,
    clientKey: found.record.clientKey,
    offlineState: galleryBaseline(found),
  };
}

function orientationOf({ width, height }: Photo): GalleryReviewPhoto["orientation"] {
  if (!width || !height) return "";
  return width === height ? "square" : width > height ? "landscape" : "portrait";
}

function photoView(gallery: Gallery, photo: Photo): GalleryReviewPhoto {
  const { file, ...review } = photo;
  const url = photoUrl(gallery, photo);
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
  return {
    id,
    title,
    workflowStatus,
    selectedCount: photos.filter(({ selected }) => selected).length,
    resolvedCount: photos.filter(({ resolved }) => resolved).length,
    photos: photos.map((photo) => photoView(found.record, photo)),
    offlineState: galleryBaseline(found),
  };
}
