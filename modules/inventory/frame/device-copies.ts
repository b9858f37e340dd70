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

/** By their addresses. A copy can be opened or removed only where there is one. */
export type KeptFiles = ReadonlySet<string>;

/** The copies of one dialog's files. `changed` draws it anew. */
export function createCopies(changed: () => void) {
  const kept = new Set<string>();
  function note(url: string, isKept: boolean): void {
    if (isKept === kept.has(url)) return;
    if (isKept) kept.add(url);
    else kept.delete(url);
    changed();
  }
  return {
    kept: kept as KeptFiles,
    async look(files: readonly InventoryBinary[] = []): Promise<void> {
      const offline = files.length ? await globals.inventoryOfflineFiles() : undefined;
      for (const file of files) note(file.url, (await offline?.has(file).catch(() => false)) === true);
    },
    async keep(file: InventoryBinary): Promise<void> {
      await (await store()).save(file);
      note(file.url, true);
    },
    async drop(file: InventoryBinary): Promise<void> {
      await (await store()).remove(file);
      note(file.url, false);
    },
  };
}

/** Of the actions on a copy, the first keeps one. */
export const actionsOnCopy = <Action>([keep, ...others]: readonly Action[], isKept: boolean) =>
  isKept ? others : [keep as Action];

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
