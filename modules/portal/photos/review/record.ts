import type { PortalGalleryReview } from "../../../../contracts/galleries";
import type { OfflineCapabilityLease } from "../../../../contracts/offline-operations";
import type { Reply } from "../../../../contracts/reply";
import { isRecord } from "../../../../lib/parse";
import { galleryPath } from "../record";

export const REVIEW_FAILURE = "Разбор пока недоступен";

export interface Review extends PortalGalleryReview {
  /** None in a preview. */
  capability: OfflineCapabilityLease | undefined;
  readPath: string;
}

export const reviewPath = (id: string) => galleryPath(id, "/review");

function isReview(value: unknown): value is PortalGalleryReview {
  const hasLists = (photo: unknown) =>
    isRecord(photo) && [photo.qualityFlags, photo.annotations, photo.messages].every(Array.isArray);
  return isRecord(value) && typeof value.id === "string" && Array.isArray(value.photos) && value.photos.every(hasLists);
}

export function parseReview({ gallery, offlineOperations }: Reply): Review {
  if (!isReview(gallery)) throw new Error("Разбор недоступен");
  const capability = globalThis.TarkelOfflineOperations?.capabilities({ offlineOperations })[0];
  return { ...gallery, capability, readPath: reviewPath(gallery.id) };
}
