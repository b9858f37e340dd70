// The strip of a gallery's photos. It shows what is saved, never a draft.
import type { ManagerGalleryPhoto } from "../../../contracts/galleries";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { pillsHtml } from "../../../lib/screen/look/controls";
import { photoStatus, type Source } from "../../../lib/screen/photo-review/photo";

const ISSUES = ["retouch", "reshoot", "rejected"];

/**
 * A status that is not listed here gets no letter on its thumbnail.
 */
const LETTERS: Readonly<Record<string, string>> = {
  selected: "В",
  retouch: "Р",
  reshoot: "П",
  rejected: "Б",
  ready: "Г",
};

/**
 * The order is that of the pills. Each test looks at the saved photo, so a draft or a waiting
 * command does not move a photo from one filter to another.
 */
const FILTERS: readonly [value: string, label: string, passes: (photo: ManagerGalleryPhoto) => boolean][] = [
  ["all", "Все", () => true],
  ["unrated", "Без оценки", ({ rating }) => rating === null],
  ["commented", "С комментарием", ({ comment }) => comment !== ""],
  ["best", "4–5 ★", ({ rating }) => (rating ?? 0) >= 4],
  ["selected", "Выбраны", ({ selected }) => selected],
  ["issues", "Есть замечания", ({ status, qualityFlags }) => ISSUES.includes(status) || qualityFlags.length > 0],
];

/**
 * An unknown filter lets every photo through. The fallback answers only for a missing entry; a
 * test that returns false stays false.
 */
export function reviewPhotoMatches(photo: ManagerGalleryPhoto, filter: string): boolean {
  return FILTERS.find(([value]) => value === filter)?.[2](photo) ?? true;
}

export const photoFiltersHtml = (chosen: string) =>
  pillsHtml({
    label: "Фильтр кадров",
    mark: "data-gm-photo-filter",
    chosen,
    choices: FILTERS.map(([value, label]) => ({ value, label })),
  });

/**
 * Given by draw() from the view, plus two functions that look up what the photo itself does not
 * hold.
 */
interface ThumbStates {
  filter: string;
  shownId: string;
  bulk: ReadonlySet<string>;
  compared: ReadonlySet<string>;
  /** Whether a change of the selection still waits, and for what. */
  selectionAfter(photo: ManagerGalleryPhoto): boolean;
  sourceOf(photo: ManagerGalleryPhoto): Source;
}

function thumbHtml(photo: ManagerGalleryPhoto, states: ThumbStates): Html {
  const { id, filename, rating, status, selected, comment, messages } = photo;
  const source = states.sourceOf(photo);
  // The toggle shows the selection as it will be, the frame around the thumbnail as it is saved.
  // Saved as not selected with a waiting command to select, the button is pressed with a ✓ and
  // marked is-local, while the thumbnail has no is-selected yet.
  const willBeSelected = states.selectionAfter(photo);
  // The label serves both as the title and as the accessible name, since the face is only a sign.
  // The mark brings the data attributes by which the button is recognised.
  const toggle = (mark: Html, isOn: boolean, label: string, face: Html | string | false, extra = "") =>
    html`<button class="${classes("gm-toggle", extra)}" type="button" aria-pressed="${String(isOn)}" aria-label="${label}" title="${label}" ${mark}>${face}</button>`;
  return html`<div class="${classes("gm-thumb", id === states.shownId && "is-active", selected && "is-selected")}" data-record data-key="${id}">
    <button class="gm-thumb-open" type="button" aria-label="Открыть ${filename}" data-gm-thumb="${id}">
      ${
        "url" in source
          ? html`<img src="${source.url}" alt="" loading="lazy" decoding="async" draggable="false">`
          : html`<span class="gm-thumb-absent" title="${source.missing}">${icon("image-off")}</span>`
      }
      <span class="gm-badges">${rating && html`<span>★${rating}</span>`}${LETTERS[status] && html`<b title="${photoStatus(status)[0]}">${LETTERS[status]}</b>`}${
        (comment !== "" || messages.length > 0) && icon("message-square")
      }</span>
    </button>
    <div class="gm-toggles">
      ${toggle(html`data-gm-select="${id}" data-requires-write="shown"`, willBeSelected, willBeSelected ? "Убрать из финальной подборки" : "Добавить в финальную подборку", willBeSelected && html`<span>✓</span>`, willBeSelected === selected ? "" : "is-local")}
      ${toggle(html`data-gm-bulk="${id}" data-requires-write`, states.bulk.has(id), "Выбрать для массового действия", icon(states.bulk.has(id) ? "square-check" : "square"))}
      ${toggle(html`data-gm-compare="${id}"`, states.compared.has(id), "Добавить в сравнение", html`<span>⇄</span>`)}
    </div>
  </div>`;
}

/**
 * The note appears only when the filter hides every photo. A gallery without photos gives an empty
 * strip.
 */
export function thumbsHtml(photos: readonly ManagerGalleryPhoto[], states: ThumbStates): Html {
  const shown = photos.filter((photo) => reviewPhotoMatches(photo, states.filter));
  if (!shown.length && photos.length) return html`<p class="note">Нет кадров по этому фильтру</p>`;
  return html`${shown.map((photo) => thumbHtml(photo, states))}`;
}
