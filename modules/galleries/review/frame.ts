// What stands around the photo: the gallery's head, the bulk bar, the downloads, and photos side by side.
import type { ManagerGallery, ManagerGalleryPhoto } from "../../../contracts/galleries";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { WORKFLOWS } from "../../../lib/domain/gallery-workflows";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { photoStatus, type Source } from "../../../lib/screen/photo-review/photo";
import { statusOptionsHtml } from "./editor";

/**
 * The compare button shows its number from the first marked photo on, but stays disabled until
 * there are two: with compared at 1 it reads "Сравнить 1" and cannot be pressed.
 */
export function headHtml(
  { title, photographer, cityTitle, workflowStatus }: ManagerGallery,
  compared: number,
  isComparing: boolean,
): Html {
  const statuses = Object.entries(WORKFLOWS).map(
    ([value, [label]]) =>
      html`<option value="${value}" data-key="${value}" ${value === workflowStatus && "selected"}>${label}</option>`,
  );
  // aria-pressed is turned into text because ARIA needs the word "false" to be written out for a
  // toggle that is off.
  const marks = { "data-gm-compare-mode": true, "aria-pressed": String(isComparing), disabled: compared < 2 };
  return html`<div class="gm-title"><p class="note">Монтажный стол</p><h2 class="title">${typed(title)}</h2><p class="note">${typed(photographer)} · ${cityTitle}</p></div>
    <select class="input" aria-label="Статус галереи" data-gm-workflow data-requires-write="shown">${statuses}</select>
    ${buttonHtml({ label: compared ? `Сравнить ${compared}` : "Сравнить", icon: "columns-2", marks })}`;
}

/**
 * A photo counts as reviewed once it has a rating or a comment; a status or a selection alone does
 * not count. With 3 such photos of 10 and an average of 4.2 the text is "3 / 10 · ★ 4.2". An
 * average of null or 0 gives "без среднего".
 */
export function progressHtml(photos: readonly ManagerGalleryPhoto[], average: number | null): string {
  const reviewed = photos.filter(({ rating, comment }) => rating || comment).length;
  return `${reviewed} / ${photos.length} · ${average ? `★ ${average.toFixed(1)}` : "без среднего"}`;
}

/**
 * With nothing chosen the result is empty, so patching it in takes the bar away. The two lists
 * mark "no choice" differently, "none" for the status and an empty value for the rating, and
 * whoever reads them has to know both.
 */
export function bulkHtml(count: number): Html {
  if (!count) return html``;
  const stars = [1, 2, 3, 4, 5].map((star) => html`<option value="${star}">${star} ★</option>`);
  return html`<div class="gm-bulk" data-key="bulk">
    <b role="status">Выбрано ${count}</b>
    <select class="input" aria-label="Решение по кадру" data-gm-bulk-status><option value="none">Статус…</option>${statusOptionsHtml()}</select>
    <select class="input" aria-label="Оценка кадра" data-gm-bulk-rating><option value="">Оценка…</option>${stars}</select>
    <label class="gm-check"><input class="check" type="checkbox" data-gm-bulk-selected>В подборку</label>
    ${buttonHtml({ label: "Применить", marks: { "data-gm-bulk-apply": true } })}
  </div>`;
}

/**
 * The place counts from zero and is −1 when the open photo is gone; then, as in an empty gallery,
 * only the total is shown. Place 2 of 10 reads "3 из 10".
 */
export function footHtml(gallery: ManagerGallery, place: number, count: number): Html {
  // The label doubles as the data-key, so two buttons in this row must not share one. The icon may
  // repeat, as it does for the two archive buttons.
  const button = (label: string, icon: string, mark: string) =>
    buttonHtml({ label, icon, kind: "quiet", isSmall: true, marks: { "data-key": label, [mark]: true } });
  return html`<p><b>${typed(gallery.title)}</b> <span class="note">${place < 0 || !count ? `${count} фото` : `${place + 1} из ${count}`} · ${typed(gallery.photographer)}</span></p>
    <div class="gm-downloads">
      ${gallery.downloadUrl && button("Все ZIP", "download", "data-gm-zip")}
      ${button("Выбранные", "download", "data-gm-selected-zip")}
      ${button("Имена", "list", "data-gm-selected-csv")}
      ${count > 0 && button("Фото", "image-down", "data-gm-photo-file")}
      ${gallery.url && button("Ссылка", "link", "data-gm-link")}
    </div>`;
}

/**
 * The caller picks the photos and their order. A photo without a picture keeps its figure and
 * shows the reason instead, so the figures still agree with data-count.
 */
export function comparisonHtml(
  photos: readonly ManagerGalleryPhoto[],
  sourceOf: (photo: ManagerGalleryPhoto) => Source,
): Html {
  const figures = photos.map((photo) => {
    const source = sourceOf(photo);
    const rating = photo.rating ? `★ ${photo.rating}` : "без оценки";
    return html`<figure data-record data-key="${photo.id}">
      ${"url" in source ? html`<img src="${source.url}" alt="${photo.filename}" draggable="false">` : html`<p>${source.missing}</p>`}
      <figcaption><b>${typed(photo.filename)}</b> <span>${rating} · ${photoStatus(photo.status)[0]}</span></figcaption>
    </figure>`;
  });
  return html`<div class="gm-comparison" data-count="${photos.length}">${figures}</div>`;
}
