import { PHOTO_TYPES, shrinkReceipt } from "../../../lib/screen/files/receipt-photo";

/** One preparation per file: a repeated upload must send the same bytes under the same key. */
const preparedExpenseFiles = new WeakMap<File, Promise<File>>();

export function receiptImageCandidate({ type }: File): boolean {
  return PHOTO_TYPES.includes(type.toLowerCase());
}

/** The file to upload. Never rejects. */
export async function prepareExpenseFile(file: File): Promise<File> {
  if (!receiptImageCandidate(file)) return file;
  const prepared = preparedExpenseFiles.get(file) ?? shrinkReceipt(file);
  preparedExpenseFiles.set(file, prepared);
  return prepared;
}
