import { MEGABYTE } from "../../../lib/screen/files/intake";
import { loadImage, shrinkPicture } from "../../../lib/screen/files/picture";
import { PHOTO_TYPES } from "./limits";

const RECEIPT_IMAGE_MAX_SIDE = 2200;
const RECEIPT_IMAGE_QUALITY = 0.82;
/** Encoding such a JPEG again would only blur its digits. */
const SMALL_JPEG_BYTES = 2.5 * MEGABYTE;
const WORTHWHILE_SHARE = 0.95;

/** One preparation per file: a repeated upload must send the same bytes under the same key. */
const preparedExpenseFiles = new WeakMap<File, Promise<File>>();

export function receiptImageCandidate({ type }: File): boolean {
  return PHOTO_TYPES.includes(type.toLowerCase());
}

function receiptFileName(name: string): string {
  return `${name.replace(/\.[^.]*$/, "").slice(0, 80) || "receipt"}.jpg`;
}

async function shrink(file: File): Promise<File> {
  const { width, height } = await loadImage(file);
  const fits = Math.max(width, height) <= RECEIPT_IMAGE_MAX_SIDE;
  if (fits && file.type === "image/jpeg" && file.size <= SMALL_JPEG_BYTES) return file;
  const jpeg = await shrinkPicture(file, { side: RECEIPT_IMAGE_MAX_SIDE, quality: RECEIPT_IMAGE_QUALITY });
  if (fits && jpeg.size >= file.size * WORTHWHILE_SHARE) return file;
  return new File([jpeg], receiptFileName(file.name), { type: jpeg.type, lastModified: file.lastModified });
}

/** The file to upload. Never rejects: a photo that cannot be made smaller goes as it is. */
export async function prepareExpenseFile(file: File): Promise<File> {
  if (!receiptImageCandidate(file)) return file;
  const prepared = preparedExpenseFiles.get(file) ?? shrink(file).catch(() => file);
  preparedExpenseFiles.set(file, prepared);
  return prepared;
}
