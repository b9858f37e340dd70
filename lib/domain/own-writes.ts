// What the device and the server agree on about a photographer's own writes.

/** The largest photo that may wait on the device. */
export const QUEUED_PHOTO_BYTES = 1800 * 1024;
export const GALLERY_PHOTO_TYPES = ["image/jpeg", "image/png", "image/webp", "image/gif"];
export const GALLERY_TITLE_LENGTH = 200;
/** A longer list is not kept on the device. */
export const LISTED_GALLERIES = 500;

/** A read that a newer one of the same section has overtaken. */
export const SECTION_IS_UPDATING = "Раздел обновляется. Повторим загрузку";

export const localGalleryId = (clientKey: string) => `local-${clientKey}`;
export const isLocalGallery = (id: string) => id.startsWith("local-");
export const galleryPhotosPath = (id: string) => `/api/my/galleries/${id}/photos`;

/** The gallery that a photo's path names; empty for any other path. */
export function galleryOfPhotoPath(path: string): string {
  return /^\/api\/my\/galleries\/([1-9]\d*|local-[\w.:-]{8,80})\/photos$/.exec(path)?.[1] ?? "";
}
