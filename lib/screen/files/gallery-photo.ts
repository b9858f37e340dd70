// A client's photo, made as small as the road to the server needs it.
import { GALLERY_PHOTO_TYPES, QUEUED_PHOTO_BYTES } from "../../domain/own-writes";
import { shrinkPicture } from "./picture";

const KIB = 1024;
const MIB = 1024 * KIB;

/** Sizes of requests and photos count the characters of their data URLs. */
const USUAL_ROUTE = { side: 2000, quality: 0.85, requestBudget: 24 * MIB, largestPhoto: 26 * MIB, isFallback: false };
const FALLBACK_ROUTE = {
  side: 1280,
  quality: 0.72,
  requestBudget: 1900 * KIB,
  largestPhoto: 1800 * KIB,
  isFallback: true,
};

export const routeLimits = () => (globalThis.TarkelEdgeRoute?.isFallback ? FALLBACK_ROUTE : USUAL_ROUTE);

export const isImage = ({ type }: Blob) => /^image\//i.test(type);

/** A smaller JPEG; the file itself when this browser cannot decode it, and nothing when it cannot even be read. */
export async function compressImageFile(file: File, limits = routeLimits()): Promise<File | null> {
  if (!isImage(file)) return null;
  try {
    return await shrinkPicture(file, limits).catch(
      async () => new File([await file.arrayBuffer()], file.name || "photo.jpg", { type: file.type }),
    );
  } catch {
    return null;
  }
}

/** For the outbox. A picture full of detail can be too large for it at the usual size. Nothing when it cannot be read. */
export async function prepareForQueue(chosen: File): Promise<File | null> {
  let file = await compressImageFile(chosen);
  if (file && file.size > QUEUED_PHOTO_BYTES) file = await compressImageFile(chosen, FALLBACK_ROUTE);
  return file;
}

export const isGalleryPhoto = ({ type }: Blob) => GALLERY_PHOTO_TYPES.includes(type);
