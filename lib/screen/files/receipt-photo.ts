// A photo of a receipt, or a screenshot of a payment, as small as its digits stay readable.
import { MEGABYTE } from "./intake";
import { loadImage, shrinkPicture } from "./picture";

export const PHOTO_TYPES = ["image/jpeg", "image/png", "image/webp"];

const MAX_SIDE = 2200;
const QUALITY = 0.82;
/** Encoding such a JPEG again would only blur its digits. */
const SMALL_JPEG_BYTES = 2.5 * MEGABYTE;
const WORTHWHILE_SHARE = 0.95;

function jpegName(name: string): string {
  return `${name.replace(/\.[^.]*$/, "").slice(0, 80) || "receipt"}.jpg`;
}

async function shrink(file: File): Promise<File> {
  const { width, height } = await loadImage(file);
  const fits = Math.max(width, height) <= MAX_SIDE;
  if (fits && file.type === "image/jpeg" && file.size <= SMALL_JPEG_BYTES) return file;
  const jpeg = await shrinkPicture(file, { side: MAX_SIDE, quality: QUALITY });
  if (fits && jpeg.size >= file.size * WORTHWHILE_SHARE) return file;
  return new File([jpeg], jpegName(file.name), { type: jpeg.type, lastModified: file.lastModified });
}

/** Never rejects: what is no photo, or cannot be made smaller, goes as it is. */
export async function shrinkReceipt(file: File): Promise<File> {
  return PHOTO_TYPES.includes(file.type.toLowerCase()) ? shrink(file).catch(() => file) : file;
}
