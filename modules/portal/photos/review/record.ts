/*
 * Turns the server's reply into the Review that the dialog draws and that the offline copies
 * depend on. A reply without an id or a list of photos is refused with an error, while other
 * fields go through the lenient readers of lib/parse.
 */
import type { GalleryBaseline, PortalGalleryReview } from "../../../../contracts/galleries";
import type { OfflineCapabilityLease } from "../../../../contracts/offline-operations";
import type { Reply } from "../../../../contracts/reply";
import { asNumber, asRecord, asText, isRecord } from "../../../../lib/parse";
import { parsePhotos } from "../../../../lib/screen/photo-review/record";
import { galleryPath } from "../record";

export const REVIEW_FAILURE = "Разбор пока недоступен";

export interface Review extends PortalGalleryReview {
  /** None in a preview. */
  capability: OfflineCapabilityLease | undefined;
  /**
   * Built from the id in the reply; saving and resolving offline copies both pass it along with
   * the capability.
   */
  readPath: string;
}

export const reviewPath = (id: string) => galleryPath(id, "/review");

export function parseReview({ gallery, offlineOperations }: Reply): Review {
  const review = asRecord(gallery);
  const id = asText(review.id);
  if (!id || !Array.isArray(review.photos)) throw new Error("Разбор недоступен");
  // The first capability is taken, and without the global there is none.
  const capability = globalThis.TarkelOfflineOperations?.capabilities({ offlineOperations })[0];
  return {
    id,
    title: asText(review.title),
    workflowStatus: asText(review.workflowStatus),
    selectedCount: asNumber(review.selectedCount),
    resolvedCount: asNumber(review.resolvedCount),
    photos: parsePhotos(review.photos, asText(review.token)),
    ...(isRecord(review.offlineState) && { offlineState: review.offlineState as unknown as GalleryBaseline }),
    capability,
    readPath: reviewPath(id),
  };
}
