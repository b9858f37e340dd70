// Copies of the inventory's files on this device. `binaryFiles` of the list that names a file says what may be kept.
import type { InventoryBinary } from "../../../contracts/inventory";
import type { StoredFileHandle } from "../../../contracts/stored-files";
import { html, typed } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";

async function store() {
  const files = await globals.inventoryOfflineFiles();
  if (!files) throw new Error("Хранилище файлов недоступно");
  return files;
}

export const keepCopy = async (file: InventoryBinary) => (await store()).save(file);
export const dropCopy = async (file: InventoryBinary) => (await store()).remove(file);

function copyHtml({ url, mime, title }: StoredFileHandle, downloadText: string) {
  // No browser but one shows HEIC.
  if (mime.startsWith("image/") && mime !== "image/heic") return html`<img src="${url}" alt="${title}">`;
  const name = mime === "image/heic" ? `${title}.heic` : title;
  return html`<a class="btn" href="${url}" download="${name}">${typed(downloadText)}</a>`;
}

/** Shows the copy in `place` until the store takes it back: the account changes, say, or the page is hidden. */
export async function showCopy(
  place: HTMLElement,
  file: InventoryBinary,
  isCurrent: () => boolean,
  downloadText: string,
): Promise<void> {
  const copy = await (await store()).open(file);
  if (!copy) return;
  if (!isCurrent() || !copy.valid()) return copy.revoke();
  paint(place, copyHtml(copy, downloadText));
  const shown = place.firstElementChild;
  copy.onRevoke(() => place.firstElementChild === shown && paint(place, html``));
  shown?.scrollIntoView({ block: "nearest" });
}
