import type { GalleryAnnotation, GalleryReviewMessage, GalleryReviewPhoto } from "../../../../contracts/galleries";
import type { Html } from "../../../../contracts/html";
import { html, typed } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { classes, marksHtml } from "../../../../lib/dom/marks";
import { buttonHtml, chipHtml } from "../../../../lib/screen/look/controls";
import type { Tone } from "../../../../lib/screen/look/tone";
import { galleryPath, WORKFLOWS } from "../record";
import type { Review } from "./record";

/** Where a photo is shown from, or why it cannot be. */
export type Source = { url: string } | { missing: string };

const STATUSES: Readonly<Record<string, readonly [label: string, tone: Tone] | undefined>> = {
  selected: ["Выбран", "info"],
  retouch: ["На ретушь", "warn"],
  reshoot: ["Переснять", "copper"],
  rejected: ["Брак", "bad"],
  ready: ["Готов", "good"],
};

const ORIENTATIONS = { landscape: "альбомная", portrait: "портретная", square: "квадрат", "": "" };

function reviewTime(moment: string): string {
  const form = { day: "2-digit", month: "2-digit", hour: "2-digit", minute: "2-digit" } as const;
  return Number.isNaN(Date.parse(moment)) ? "" : new Date(moment).toLocaleString("ru-RU", form);
}

export function reviewAnnotationHtml({ kind, x, y, w, h, note }: GalleryAnnotation, index: number): Html {
  const place = (fraction: number) => Math.min(1, Math.max(0, fraction)) * 100;
  const size = (fraction: number) => (kind === "point" ? 2 : Math.max(1, fraction * 100));
  const style = `left:${place(x)}%;top:${place(y)}%;width:${size(w)}%;height:${size(h)}%`;
  return html`<span class="${classes("pgr-mark", kind === "point" && "is-point")}" style="${style}" title="${note || `Отметка ${index + 1}`}"><b>${index + 1}</b></span>`;
}

export function stageMessageHtml(text: string, isLoading = false): Html {
  return html`<p class="pgr-message" role="status">${isLoading ? icon("loader-circle", "pgr-spinner") : icon("image-off")}<span>${text}</span></p>`;
}

export function stageHtml(photo: GalleryReviewPhoto, source: Source): Html {
  if ("missing" in source) return stageMessageHtml(source.missing);
  const { id, width, height, filename, annotations } = photo;
  const ratio = width && height ? `--ratio:${width / height}` : undefined;
  return html`<div class="${classes("pgr-frame", ratio && "is-measured")}" data-key="${id}"${marksHtml({ style: ratio })}>
    <img src="${source.url}" alt="${filename || "Фото"}">${annotations.map(reviewAnnotationHtml)}
  </div>`;
}

export function headerHtml(
  { workflowStatus, selectedCount = 0, resolvedCount = 0, photos }: Review,
  index: number,
  isStale: boolean,
): Html {
  return html`<div>
      <h2 class="title">${WORKFLOWS[workflowStatus || "new"]?.[0] ?? "Разбор руководителя"}</h2>
      <p class="note">${`${selectedCount} выбрано · ${resolvedCount} исправлено`}</p>
      ${isStale && html`<p class="gallery-problem" role="status">Обновление разбора задерживается</p>`}
    </div>
    <span class="pgr-counter">${photos.length ? `${index + 1} из ${photos.length}` : "0 фото"}</span>`;
}

export function thumbHtml(photo: GalleryReviewPhoto, index: number, isShown: boolean, source: Source): Html {
  const { id, rating, status, selected, filename } = photo;
  const picture =
    "url" in source
      ? html`<img src="${source.url}" alt="${filename || "Фото"}" loading="lazy">`
      : html`<span class="pgr-absent" role="img" aria-label="${source.missing}">${icon("image-off")}</span>`;
  return html`<button class="${classes("pgr-thumb", isShown && "is-active")}" type="button" data-key="${id}" data-pgr-thumb="${index}" aria-pressed="${String(isShown)}">
    ${picture}${selected && icon("check", "pgr-tick")}
    ${rating > 0 && html`<span class="pgr-stars is-lit">${"★".repeat(rating)}</span>`}
    ${status && html`<small>${STATUSES[status]?.[0] ?? status}</small>`}
  </button>`;
}

function verdictHtml({ status, selected, resolved, rating = 0, comment }: GalleryReviewPhoto): Html {
  const stars = [1, 2, 3, 4, 5].map(
    (star) => html`<span class="${classes(star <= rating && "is-lit")}">${star <= rating ? "★" : "☆"}</span>`,
  );
  return html`<div class="gallery-chips" data-key="status">
      ${chipHtml(...(STATUSES[status] ?? (["Без статуса", "muted"] as const)))}
      ${selected && chipHtml("В подборке", "info")}${resolved && chipHtml("Исправлено", "good")}
      <span class="pgr-stars push" role="img" aria-label="${`Оценка ${rating} из 5`}">${stars}</span>
    </div>
    <p class="pgr-text">${comment ? typed(comment) : "Комментария к этому кадру пока нет."}</p>`;
}

function findingsHtml({ width, height, orientation, qualityFlags, annotations }: GalleryReviewPhoto): Html {
  const size = width && height ? `${width}×${height}` : "размер не определён";
  const flags = qualityFlags.map((flag) => chipHtml(typeof flag === "string" ? flag : flag.label || flag.code, "warn"));
  const notes = annotations.map(({ note }) => html`<li>${note ? typed(note) : "Отмеченная область"}</li>`);
  return html`<div class="gallery-chips" data-key="quality">
      <span class="note"><span>${size}</span> · <span>${ORIENTATIONS[orientation] || "ориентация не определена"}</span></span>${flags}
    </div>
    ${notes.length > 0 && html`<ol class="pgr-notes">${notes}</ol>`}`;
}

function messageHtml({ role, author, body, createdAt }: GalleryReviewMessage): Html {
  const isOwn = role === "photographer";
  return html`<li class="${classes("pgr-said", isOwn && "is-own")}">
    <b>${author ? typed(author) : isOwn ? "Ты" : "Руководитель"}</b><time>${reviewTime(createdAt)}</time>
    <p class="pgr-text">${typed(body)}</p>
  </li>`;
}

/** The reply box has no text here: that is the draft's. */
export function noteHtml({ id }: Review, photo: GalleryReviewPhoto): Html {
  const { messages, reviewedAt, reviewedBy } = photo;
  const link = (file: string, label: string) =>
    html`<a class="btn btn-quiet btn-sm" href="${galleryPath(id, file)}" download>${icon("download")}${label}</a>`;
  return html`${buttonHtml({ label: "Сохранить фото без сети", icon: "cloud-download", isSmall: true, marks: { "data-pgr-save-offline": true } })}
    ${verdictHtml(photo)}${findingsHtml(photo)}
    ${messages.length ? html`<ul class="pgr-thread">${messages.map(messageHtml)}</ul>` : html`<p class="note">Диалог по кадру ещё не начат.</p>`}
    <div class="pgr-reply" data-key="reply">
      <textarea class="input" rows="2" maxlength="2000" placeholder="Ответить руководителю…" aria-label="Ответ" data-pgr-reply-body></textarea>
      ${buttonHtml({ label: "Исправлено", icon: "check", marks: { "data-pgr-fixed": true } })}
      ${buttonHtml({ label: "Отправить", kind: "main", marks: { "data-pgr-reply": true } })}
    </div>
    <div class="gallery-chips" data-key="files">${link("/selected.zip", "Выбранные ZIP")}${link("/selected.csv", "Имена")}</div>
    ${reviewedAt && html`<p class="note" data-key="reviewer">${reviewedBy ? typed(reviewedBy) : html`<span>Руководитель</span>`} · ${reviewTime(reviewedAt)}</p>`}`;
}
