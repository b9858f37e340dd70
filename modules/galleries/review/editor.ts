// The fields of one photo's review.
import type { GalleryHistoryEntry, ManagerGalleryPhoto } from "../../../contracts/galleries";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { PHOTO_STATUSES } from "../../../lib/domain/gallery-workflows";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { photoStatus, qualityHtml, reviewTime, threadHtml } from "../../../lib/screen/photo-review/photo";
import { pluralize } from "../../../lib/text";
import type { ReviewValues } from "./values";

/**
 * Applied after the entries of other photos are left out, so those do not use up the places.
 */
const MOST_HISTORY = 8;

/**
 * An action that is not listed here is shown by its raw code in historyHtml.
 */
const ACTIONS: Readonly<Record<string, string>> = {
  "photo.review": "Разбор обновлён",
  "message.add": "Добавлено сообщение",
  "photo.delete": "Фото удалено",
  "gallery.status": "Статус галереи",
  "photo.bulk_review": "Массовое действие",
};

/**
 * Without `chosen` no option is marked, and the browser then shows the first one.
 */
export const statusOptionsHtml = (chosen?: string) =>
  html`${Object.entries(PHOTO_STATUSES).map(
    ([value, [label]]) =>
      html`<option value="${value}" data-key="${value}" ${value === chosen && "selected"}>${label}</option>`,
  )}`;

/**
 * Expects 0, not null, for a photo without a rating; then no star is lit or pressed.
 */
function ratingHtml(rating: number): Html {
  // Stars are lit up to the rating, but only the one equal to it is announced as pressed. With a
  // rating of 3, three are lit and the third is pressed. The value in `data-gm-star` is what the
  // click handler passes to `rate`.
  const stars = [1, 2, 3, 4, 5].map(
    (star) =>
      html`<button class="${classes(star <= rating && "is-lit")}" type="button" aria-label="${star} из 5" aria-pressed="${String(star === rating)}" data-gm-star="${star}" data-requires-write="shown">★</button>`,
  );
  // The number keys in the hint are handled by onKey in the actions, which does not act on them
  // while a text field has the focus.
  return html`<div class="gm-field-head"><span class="field-label">Оценка кадра</span><span class="note" data-requires-write>клавиши 1–5</span></div>
    <div class="gm-stars" role="group" aria-label="Оценка кадра" data-gm-selected-rating="${rating}">${stars}</div>`;
}

function marksHtml({ annotations }: ReviewValues, isMarking: boolean): Html {
  // The index counts from 0 for the removal, and the visible name from 1: the second mark without
  // a note reads "Отметка 2" and carries index 1. The handler cuts by that index from the current
  // annotations, so the marks must be drawn in the order of the list, unsorted.
  const marks = annotations.map(({ note }, index) => {
    const name = note ? typed(note) : html`<span>Отметка ${index + 1}</span>`;
    return html`<li><button class="btn btn-quiet btn-sm" type="button" title="Убрать" data-gm-mark-remove="${index}" data-requires-write="shown">${name}<span data-requires-write>${icon("x")}</span></button></li>`;
  });
  // The button shows which mode is on in both its pressed state and its words. The count covers
  // the marks of the draft, including those not yet saved.
  return html`<div class="gm-field-head">
      <button class="btn btn-sm" type="button" aria-pressed="${String(isMarking)}" data-gm-mark data-requires-write>${icon("square-dashed")}${isMarking ? "Рисуй рамку на кадре" : "Отметить область"}</button>
      <span class="note">${annotations.length} ${pluralize(annotations.length, "отметка", "отметки", "отметок")}</span>
    </div>
    ${marks.length > 0 && html`<ol class="photo-notes">${marks}</ol>`}`;
}

function historyHtml(history: readonly GalleryHistoryEntry[], photoId: string): Html | false {
  // An entry without a photo concerns the whole gallery and is shown with each of its photos. The
  // first eight are taken in the order given, so the list is expected to come with the entries
  // that matter most in front. The number in the heading is counted after the cut and does not go
  // above eight.
  const own = history.filter((entry) => !entry.photoId || entry.photoId === photoId).slice(0, MOST_HISTORY);
  return (
    own.length > 0 &&
    html`<details class="gm-history"><summary>История · ${own.length}</summary><ul>${own.map(
      ({ action, actor, createdAt }) =>
        html`<li><b>${ACTIONS[action] ?? action}</b><span class="note">${actor ? typed(actor) : "Система"} · ${reviewTime(createdAt)}</span></li>`,
    )}</ul></details>`
  );
}

/**
 * The thread comes from the stored photo and the field from the draft's values, so a redraw puts
 * an unsent text back instead of losing it.
 */
function dialogueHtml({ messages }: ManagerGalleryPhoto, { message }: ReviewValues): Html {
  // The keys are the two sides of the talk; "manager" is also passed as `own`, the side of the
  // person who reads this screen.
  const names = { photographer: "Фотограф", manager: "Руководитель" };
  return html`<section class="gm-dialogue">
    <h3 class="field-label">Диалог</h3>
    ${messages.length ? threadHtml({ messages, own: "manager", names }) : html`<p class="note">Сообщений пока нет.</p>`}
    <div class="gm-message">
      <textarea class="input" rows="2" maxlength="2000" placeholder="Ответ или уточнение…" aria-label="Сообщение фотографу" data-gm-message-body data-requires-write>${message}</textarea>
      ${iconButtonHtml({ label: "Отправить сообщение", icon: "send", marks: { "data-gm-message-send": true, "data-requires-write": true } })}
    </div>
  </section>`;
}

/** Both versions are there to compare, and nothing is overwritten until the person saves. */
function outdatedHtml({ rating, status, comment, reviewedBy }: ManagerGalleryPhoto): Html {
  // Made from the stored photo, not from the draft, so it shows the other person's decision beside
  // the fields. A missing rating or an empty comment is falsy and filtered out before the parts
  // are joined: with no rating and a comment, only the status and the comment remain.
  const decision = [rating && `★ ${rating}`, photoStatus(status)[0], comment && typed(comment)];
  return html`<div class="gm-outdated" data-key="outdated" role="status">
    ${icon("triangle-alert")}<p><span>Пока ты писал, кадр разобрал другой руководитель:</span> ${reviewedBy && typed(reviewedBy)} ${dotted(decision.filter(Boolean))}</p>
    ${buttonHtml({ label: "Взять его решение", isSmall: true, marks: { "data-gm-adopt": true, "data-requires-write": true } })}
  </div>`;
}

/**
 * Two versions of one review travel together: `photo` as it was last read and `values` as the
 * person has them now.
 */
interface Editor {
  photo: ManagerGalleryPhoto;
  /**
   * Fills the fields, the stars and the list of marks, so what was entered survives a redraw.
   */
  values: ReviewValues;
  /**
   * The history may hold entries about other photos; they are sorted out when it is drawn.
   */
  history: readonly GalleryHistoryEntry[];
  /**
   * Changes only the button for marking; the marks already made are listed in both modes.
   */
  isMarking: boolean;
  /** Somebody else has decided the photo since the draft was begun. */
  isOutdated: boolean;
}

/**
 * Only builds markup and binds nothing: bindReviewActions finds the controls by their `data-gm-`
 * marks, so renaming one here cuts it off from its handler. The button for saving the photo
 * offline has no `data-requires-write`, unlike the controls that change the review, and its
 * handler does not ask for the right to write either.
 */
export function reviewEditorHtml({ photo, values, history, isMarking, isOutdated }: Editor): Html {
  // `reviewedAt` alone decides whether the line about the last review appears. If the name is
  // missing then, a general word for a manager stands in for it.
  const { id, reviewedAt, reviewedBy } = photo;
  return html`<div class="gm-editor" data-key="${id}">
${isOutdated && outdatedHtml(photo)}
    ${ratingHtml(values.rating ?? 0)}
    <label class="field"><span class="field-label">Решение по кадру</span><select class="input" data-gm-review-status data-requires-write="shown">${statusOptionsHtml(values.status)}</select></label>
    <label class="gm-check"><input class="check" type="checkbox" data-gm-review-selected data-requires-write="shown" ${values.selected && "checked"}>Добавить в финальную подборку</label>
    <label class="field"><span class="field-label">Комментарий фотографу</span><textarea class="input" rows="4" maxlength="2000" placeholder="Что получилось и что поправить…" data-gm-review-comment data-requires-write="shown">${values.comment}</textarea></label>
    ${qualityHtml(photo)}${marksHtml(values, isMarking)}${dialogueHtml(photo, values)}${historyHtml(history, id)}
    <p class="note">${
      reviewedAt
        ? html`Обновил ${reviewedBy ? typed(reviewedBy) : "руководитель"} · ${reviewTime(reviewedAt)}`
        : "Комментарий увидит только фотограф и руководители"
    }</p>
    <p class="note">Черновик на устройстве · отправка подтверждается сервером</p>
    ${buttonHtml({ label: "Сохранить фото без сети", icon: "cloud-download", isSmall: true, marks: { "data-gm-save-offline": true } })}
    <div class="gm-editor-actions">
      ${iconButtonHtml({ label: "Удалить фото", icon: "trash-2", kind: "danger", marks: { "data-gm-photo-delete": true, "data-requires-write": true } })}
      ${buttonHtml({ label: "Очистить", marks: { "data-gm-clear": true, "data-requires-write": true } })}
      ${buttonHtml({ label: "Сохранить разбор", kind: "main", marks: { "data-gm-review-save": true, "data-requires-write": true } })}
    </div>
  </div>`;
}
