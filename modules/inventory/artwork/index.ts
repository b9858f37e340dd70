// The pictures of models. Every card, row and detail of the inventory takes its picture from here.
import type { Html } from "../../../contracts/html";
import type { InventoryItem } from "../../../contracts/inventory";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { modelOf } from "./models";
import "./artwork.css";

type Pictured = Pick<InventoryItem, "category" | "name" | "modelPhoto">;

const ICONS: Readonly<Record<string, string>> = { camera: "camera", lens: "aperture", power: "battery-charging" };

const UNNAMED: Readonly<Record<string, string>> = { lens: "Объектив", power: "Повербанк" };

const nameOf = ({ category, name }: Pick<Pictured, "category" | "name">) =>
  name.trim() || UNNAMED[category] || "Фотоаппарат";

/** Whether the app itself brings a picture of this model. */
export function hasModelPicture(item: Pick<Pictured, "category" | "name">): boolean {
  return modelOf(item.category, nameOf(item)) !== undefined;
}

const missingText = (label: string) => `Фото модели ${label} ещё не добавлено`;

/** The photo that all cities see goes before the drawing. */
function pictureOf({ modelPhoto, ...item }: Pictured): { label: string; src: string } | undefined {
  if (!modelPhoto?.id) return modelOf(item.category, nameOf(item));
  const src = `/api/inventory/model-files/${encodeURIComponent(modelPhoto.id)}`;
  return { label: modelPhoto.name || nameOf(item), src };
}

/** Nothing for a category that is shown without a picture. */
export function artworkHtml(item: Pictured): Html | undefined {
  const drawing = ICONS[item.category];
  if (!drawing) return undefined;
  const picture = pictureOf(item);
  if (!picture) {
    return html`<div class="inv-art is-missing" role="img" aria-label="${missingText(nameOf(item))}">${icon(drawing)}<span class="note">Фото модели ещё не добавлено</span></div>`;
  }
  const { label, src } = picture;
  return html`<div class="inv-art" data-inv-camera-art data-camera-label="${label}">
    <img src="${src}" alt="${label}" loading="lazy" decoding="async" data-inv-camera-photo>
    ${icon(drawing)}<span class="note" aria-hidden="true">Фото модели ещё не добавлено</span></div>`;
}

/** A photo that does not load gives way to a drawing; one that comes after all takes its place back. */
export function followPhotos(signal: AbortSignal): void {
  function settle({ type, target }: Event): void {
    if (!(target instanceof HTMLImageElement)) return;
    const isMissing = type === "error";
    if (target.matches(".inv-photo > *")) target.classList.toggle("is-missing", isMissing);
    if (!target.matches("[data-inv-camera-photo]")) return;
    const frame = target.closest<HTMLElement>("[data-inv-camera-art]");
    frame?.classList.toggle("is-missing", isMissing);
    if (!frame || !isMissing) return void frame?.removeAttribute("role");
    frame.role = "img";
    frame.ariaLabel = missingText(frame.dataset.cameraLabel || target.alt);
  }

  /** Asks once more for what the missing network has kept away. */
  function retry(): void {
    for (const image of document.querySelectorAll<HTMLImageElement>(".is-missing > img, img.is-missing"))
      image.setAttribute("src", image.getAttribute("src") ?? "");
  }

  // Neither event bubbles.
  for (const type of ["load", "error"]) document.addEventListener(type, settle, { capture: true, signal });
  addEventListener("online", retry, { signal });
}
