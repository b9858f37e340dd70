import type { ShipGallery } from "../../contracts/media";
import { findElements } from "../../lib/dom/elements";
import { globals } from "../../lib/globals";

/** The viewer forgets the gallery and hides these controls when it closes. */
export async function showReceiptGallery(gallery: ShipGallery): Promise<void> {
  const { items, i } = gallery;
  const item = items[i];
  if (!item) return;
  const controls = findElements({
    mediaLightboxPrev: "element",
    mediaLightboxNext: "element",
    mediaLightboxCount: "element",
  });
  for (const control of Object.values(controls)) control.hidden = items.length < 2;
  controls.mediaLightboxCount.textContent = `${i + 1} / ${items.length}`;
  globals._shipGallery = gallery;
  globals.openMediaLightbox(item.url, item.name);
}

/** Past the last picture comes the first. */
export function stepGallery(step: number): void {
  if (!globals._shipGallery) return;
  const { items, i } = globals._shipGallery;
  void showReceiptGallery({ items, i: (i + step + items.length) % items.length });
}
