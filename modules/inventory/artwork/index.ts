// The pictures of models. Every card, row and detail of the stock takes its picture from here.
import type { Html } from "../../../contracts/html";
import type { InventoryItem } from "../../../contracts/inventory";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";

export type Pictured = Pick<InventoryItem, "category" | "name" | "modelPhoto">;

const ICONS: Readonly<Record<string, string>> = { camera: "camera", lens: "aperture", power: "battery-charging" };

/** Whether the app itself brings a picture of this model. */
export function hasModelPicture(_item: Pick<Pictured, "category" | "name">): boolean {
  return false;
}

/** Nothing for a category that is shown without a picture. */
export function artworkHtml({ category, name, modelPhoto }: Pictured): Html | undefined {
  const drawing = ICONS[category];
  if (!drawing) return undefined;
  const photo =
    modelPhoto && html`<img src="/api/inventory/model-files/${modelPhoto.id}" alt="${name}" loading="lazy">`;
  return html`<div class="inv-art">${photo ?? icon(drawing)}</div>`;
}
