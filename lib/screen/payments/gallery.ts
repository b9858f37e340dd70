import type { ReceiptFile } from "../../../contracts/receipts";
import { globals } from "../../globals";

/** Shows a record's pictures in the viewer. A click with a key held down still opens a tab, as it does for a PDF. */
export function viewPictures(
  event: MouseEvent,
  files: readonly ReceiptFile[],
  chosenId: string,
  addressOf: (file: ReceiptFile) => string,
): void {
  const pictures = files.filter(({ isImage, missing }) => isImage && !missing);
  const i = pictures.findIndex(({ id }) => id === chosenId);
  if (i < 0 || event.ctrlKey || event.metaKey || event.shiftKey) return;
  event.preventDefault();
  void globals.showReceiptGallery({ items: pictures.map((file) => ({ url: addressOf(file), name: file.name })), i });
}
