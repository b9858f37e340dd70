/*
 * Turns a parsed review and its photos into the markup of the review dialog: the header, the strip
 * of thumbnails and the note beside the photo. The functions compute Html from their arguments and
 * neither touch the page nor keep state, so the dialog can call them again at each drawing and
 * patch the result in. What the user can press carries data-pgr marks, and the dialog binds its
 * actions to those names; a renamed mark must be renamed there too. The data-key values name the
 * parts that come and go or change place between drawings.
 */
import type { GalleryReviewPhoto } from "../../../../contracts/galleries";
import type { Html } from "../../../../contracts/html";
import { html, typed } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { classes } from "../../../../lib/dom/marks";
import { buttonHtml, chipHtml } from "../../../../lib/screen/look/controls";
import {
  photoStatus,
  qualityHtml,
  reviewTime,
  type Source,
  threadHtml,
} from "../../../../lib/screen/photo-review/photo";
import { galleryPath, WORKFLOWS } from "../record";
import type { Review } from "./record";

export function headerHtml(
  { workflowStatus, selectedCount = 0, resolvedCount = 0, photos }: Review,
  index: number,
  isStale: boolean,
): Html {
  // A missing status is read as "new", and one that WORKFLOWS does not know falls back to the
  // general title. The index counts from 0, so the first of 4 photos reads "1 из 4".
  return html`<div>
      <h2 class="title">${WORKFLOWS[workflowStatus || "new"]?.[0] ?? "Разбор руководителя"}</h2>
      <p class="note">${`${selectedCount} выбрано · ${resolvedCount} исправлено`}</p>
      ${isStale && html`<p class="gallery-problem" role="status">Обновление разбора задерживается</p>`}
    </div>
    <span class="pgr-counter">${photos.length ? `${index + 1} из ${photos.length}` : "0 фото"}</span>`;
}

export function thumbHtml(photo: GalleryReviewPhoto, index: number, isShown: boolean, source: Source): Html {
  const { id, rating, status, selected, filename } = photo;
  // A source has either a url or a missing text. In the second case an icon stands in for the
  // picture, and the text becomes its label for screen readers.
  const picture =
    "url" in source
      ? html`<img src="${source.url}" alt="${filename || "Фото"}" loading="lazy">`
      : html`<span class="pgr-absent" role="img" aria-label="${source.missing}">${icon("image-off")}</span>`;
  // data-key holds the photo's id while data-pgr-thumb holds its place: the click handler turns
  // the place back into a number for show. The rating is compared with 0 so that an unrated photo
  // yields false and not the number 0; a rating of 3 gives "★★★".
  return html`<button class="${classes("pgr-thumb", isShown && "is-active")}" type="button" data-record data-key="${id}" data-pgr-thumb="${index}" aria-pressed="${String(isShown)}">
    ${picture}${selected && icon("check", "pgr-tick")}
    ${rating > 0 && html`<span class="pgr-stars is-lit">${"★".repeat(rating)}</span>`}
    ${status && html`<small>${photoStatus(status)[0]}</small>`}
  </button>`;
}

function notesHtml({ annotations }: GalleryReviewPhoto): Html | false {
  // A marked area without words still gets its item, so the numbers of the list keep step with the
  // order of the annotations.
  const notes = annotations.map(({ note }) => html`<li>${note ? typed(note) : "Отмеченная область"}</li>`);
  return notes.length > 0 && html`<ol class="photo-notes">${notes}</ol>`;
}

function verdictHtml({ status, selected, resolved, rating = 0, comment }: GalleryReviewPhoto): Html {
  // A rating of 3 gives three lit ★ and two ☆; a missing rating counts as 0 and lights none. The
  // row is read out as one image through its label.
  const stars = [1, 2, 3, 4, 5].map(
    (star) => html`<span class="${classes(star <= rating && "is-lit")}">${star <= rating ? "★" : "☆"}</span>`,
  );
  return html`<div class="gallery-chips" data-key="status">
      ${chipHtml(...photoStatus(status))}
      ${selected && chipHtml("В подборке", "info")}${resolved && chipHtml("Исправлено", "good")}
      <span class="pgr-stars push" role="img" aria-label="${`Оценка ${rating} из 5`}">${stars}</span>
    </div>
    <p class="photo-text">${comment ? typed(comment) : "Комментария к этому кадру пока нет."}</p>`;
}

/** The reply box has no text here: that is the draft's. */
export function noteHtml({ id }: Review, photo: GalleryReviewPhoto): Html {
  const { messages, reviewedAt, reviewedBy } = photo;
  // The id is the review's and not the photo's, so these files belong to the gallery as a whole
  // and the links are the same beside every photo.
  const link = (file: string, label: string) =>
    html`<a class="btn btn-quiet btn-sm" href="${galleryPath(id, file)}" download>${icon("download")}${label}</a>`;
  // The reviewer's line appears once there is a reviewedAt, and a review without a name is signed
  // with the general word for the manager. An empty thread is replaced by a sentence that says so.
  return html`${buttonHtml({ label: "Сохранить фото без сети", icon: "cloud-download", isSmall: true, marks: { "data-pgr-save-offline": true } })}
    ${verdictHtml(photo)}${qualityHtml(photo)}${notesHtml(photo)}
    ${messages.length ? threadHtml({ messages, own: "photographer", names: { photographer: "Ты", manager: "Руководитель" } }) : html`<p class="note">Диалог по кадру ещё не начат.</p>`}
    <div class="pgr-reply" data-key="reply">
      <textarea class="input" rows="2" maxlength="2000" placeholder="Ответить руководителю…" aria-label="Ответ" data-pgr-reply-body></textarea>
      ${buttonHtml({ label: "Исправлено", icon: "check", marks: { "data-pgr-fixed": true, "data-requires-write": true } })}
      ${buttonHtml({ label: "Отправить", kind: "main", marks: { "data-pgr-reply": true, "data-requires-write": true } })}
    </div>
    <div class="gallery-chips" data-key="files">${link("/selected.zip", "Выбранные ZIP")}${link("/selected.csv", "Имена")}</div>
    ${reviewedAt && html`<p class="note" data-key="reviewer">${reviewedBy ? typed(reviewedBy) : html`<span>Руководитель</span>`} · ${reviewTime(reviewedAt)}</p>`}`;
}
