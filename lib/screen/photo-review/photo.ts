// What a manager's review says about a photo, drawn alike for the manager and the photographer.
import type {
  GalleryAnnotation,
  GalleryReviewMessage,
  GalleryReviewPhoto,
  PhotoStatus,
} from "../../../contracts/galleries";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, marksHtml } from "../../dom/marks";
import { PHOTO_STATUSES } from "../../domain/gallery-workflows";
import { chipHtml } from "../look/controls";
import "./photo.css";

/** Where a photo is shown from, or why it cannot be. */
export type Source = { url: string } | { missing: string };

export const photoStatus = (status: string) => PHOTO_STATUSES[status as PhotoStatus] ?? PHOTO_STATUSES[""];

const ORIENTATIONS = { landscape: "альбомная", portrait: "портретная", square: "квадрат", "": "" };

export function reviewTime(moment: string): string {
  const form = { day: "2-digit", month: "2-digit", hour: "2-digit", minute: "2-digit" } as const;
  return Number.isNaN(Date.parse(moment)) ? "" : new Date(moment).toLocaleString("ru-RU", form);
}

/** Its place and size are fractions of the photo, which fills the frame that it stands in. */
function markHtml({ kind, x, y, w, h, note }: GalleryAnnotation, index: number): Html {
  const place = (fraction: number) => Math.min(1, Math.max(0, fraction)) * 100;
  const size = (fraction: number) => (kind === "point" ? 2 : Math.max(1, fraction * 100));
  const style = `left:${place(x)}%;top:${place(y)}%;width:${size(w)}%;height:${size(h)}%`;
  return html`<span class="${classes("photo-mark", kind === "point" && "is-point")}" style="${style}" title="${note || `Отметка ${index + 1}`}"><b>${index + 1}</b></span>`;
}

type StagePhoto = Pick<GalleryReviewPhoto, "id" | "width" | "height" | "filename" | "annotations">;
type Quality = Pick<GalleryReviewPhoto, "width" | "height" | "orientation" | "qualityFlags">;

export function stageMessageHtml(text: string, isLoading = false): Html {
  return html`<p class="photo-message" role="status">${isLoading ? icon("loader-circle", "photo-spinner") : icon("image-off")}<span>${text}</span></p>`;
}

/** The photo whole, with its marks: they stay at their spots whatever the size of the window. */
export function stageHtml(photo: StagePhoto, source: Source): Html {
  if ("missing" in source) return stageMessageHtml(source.missing);
  const { id, width, height, filename, annotations } = photo;
  const ratio = width && height ? `--ratio:${width / height}` : undefined;
  return html`<div class="${classes("photo-frame", ratio && "is-measured")}" data-key="${id}"${marksHtml({ style: ratio })}>
    <img src="${source.url}" alt="${filename || "Фото"}" draggable="false">${annotations.map(markHtml)}
  </div>`;
}

export function qualityHtml({ width, height, orientation, qualityFlags }: Quality): Html {
  const size = width && height ? `${width}×${height}` : "размер не определён";
  const flags = qualityFlags.map((flag) => chipHtml(typeof flag === "string" ? flag : flag.label || flag.code, "warn"));
  return html`<div class="photo-facts" data-key="quality">
    <span class="note"><span>${size}</span> · <span>${ORIENTATIONS[orientation] || "ориентация не определена"}</span></span>${flags}
  </div>`;
}

interface Thread {
  messages: readonly GalleryReviewMessage[];
  /** Whose side it is shown on. */
  own: GalleryReviewMessage["role"];
  /** Where an author has no name. */
  names: Readonly<Record<GalleryReviewMessage["role"], string>>;
}

export function threadHtml({ messages, own, names }: Thread): Html {
  return html`<ul class="photo-thread">${messages.map(
    ({ role, author, body, createdAt }) => html`<li class="${classes("photo-said", role === own && "is-own")}">
      <b>${author ? typed(author) : names[role]}</b><time>${reviewTime(createdAt)}</time>
      <p class="photo-text">${typed(body)}</p>
    </li>`,
  )}</ul>`;
}
