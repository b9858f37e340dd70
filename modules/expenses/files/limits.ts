import { type FileLimits, MEGABYTE } from "../../../lib/screen/files/intake";
import { PHOTO_TYPES } from "../../../lib/screen/files/receipt-photo";

export const MAX_EXPENSE_FILES = 10;
export const MAX_EXPENSE_FILE_BYTES = 20 * MEGABYTE;
export const TOO_MANY_FILES = "Максимум 10 файлов за раз";

/** Size and count are judged where the files arrive: a photo may be made smaller, and a list may be part full. */
export const RECEIPT_TYPES: FileLimits = {
  types: [[...PHOTO_TYPES, "application/pdf"], "Только PNG, JPG, WebP или PDF"],
};
