// The pictures of models. Every card, row and detail of the inventory takes its picture from here.
import type { Html } from "../../../contracts/html";
import type { InventoryItem } from "../../../contracts/inventory";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import "./artwork.css";

export type Pictured = Pick<InventoryItem, "category" | "name" | "modelPhoto">;

const ICONS: Readonly<Record<string, string>> = { camera: "camera", lens: "aperture", power: "battery-charging" };

/** Whether the app itself brings a picture of this model. */
export function hasModelPicture(_item: Pick<Pictured, "category" | "name">): boolean {
  return false;
}

const missingText = (label: string) => `Фото модели ${label || "камера"} ещё не добавлено`;

/** Nothing for a category that is shown without a picture. */
export function artworkHtml({ category, name, modelPhoto }: Pictured): Html | undefined {
  const drawing = ICONS[category];
  if (!drawing) return undefined;
  if (!modelPhoto?.id) {
    return html`<div class="inv-art is-missing" role="img" aria-label="${missingText(name)}">${icon(drawing)}<span class="note">Фото модели ещё не добавлено</span></div>`;
  }
  const label = modelPhoto.name || name;
  const source = `/api/inventory/model-files/${encodeURIComponent(modelPhoto.id)}`;
  return html`<div class="inv-art" data-inv-camera-art data-camera-label="${label}">
    <img src="${source}" alt="${label}" loading="lazy" decoding="async" data-inv-camera-photo>
    ${icon(drawing)}<span class="note" aria-hidden="true">Фото модели ещё не добавлено</span></div>`;
}

/** A photo that does not load gives way to the drawing; one that comes after all takes its place back. */
export function followPhotos(signal: AbortSignal): void {
  function settle({ type, target }: Event): void {
    if (!(target instanceof HTMLImageElement) || !target.matches("[data-inv-camera-photo]")) return;
    const frame = target.closest<HTMLElement>("[data-inv-camera-art]");
    const isMissing = type === "error";
    frame?.classList.toggle("is-missing", isMissing);
    if (!frame || !isMissing) return void frame?.removeAttribute("role");
    frame.role = "img";
    frame.ariaLabel = missingText(frame.dataset.cameraLabel || target.alt);
  }

  // Neither event bubbles.
  for (const type of ["load", "error"]) document.addEventListener(type, settle, { capture: true, signal });
}
