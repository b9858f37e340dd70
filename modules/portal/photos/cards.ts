/*
 * Draws the list of galleries as HTML, one card for each, or an invitation to create the first
 * when there are none. A card is put together from chips that tell its state, the actions open to
 * it and, during an upload, a progress bar. Two conditions steer most of it: whether the gallery
 * is still pending on the device, and whether it has expired. Nothing is bound here: the controls
 * carry the gallery's id or token in data attributes.
 */
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { isLocalGallery } from "../../../lib/domain/own-writes";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { fmtRub } from "../cabinet";
import { clientState, type Gallery, galleryExpiryLabel, isExpired, titleOf, WORKFLOWS } from "./record";
import type { Progress } from "./upload/progress";

/**
 * Chips for photos, waiting uploads, workflow, money and the client's side. Those with nothing to
 * tell are left out.
 */
function chipsHtml(gallery: Gallery, isPending: boolean): Html {
  const {
    photoCount = 0,
    waitingPhotos,
    reviewedCount = 0,
    sentBackCount = 0,
    averageRating,
    amount,
    paid,
    expiresAt,
  } = gallery;
  // An empty status counts as new too. One that WORKFLOWS does not know is shown further down by
  // its raw name in a muted chip.
  const workflow = gallery.workflowStatus || "new";
  const expiry = galleryExpiryLabel(expiresAt);
  // A rating of 0 is treated as no rating. With 3 of 10 photos reviewed at 4.5 the chip reads
  // «3/10 · 4.5».
  const rating = averageRating ? ` · ${averageRating.toFixed(1)}` : "";
  // The paid mark takes the place of the sum. Without an amount neither appears, even if the
  // gallery is marked as paid.
  return html`<div class="gallery-chips">
    ${chipHtml(`${photoCount} фото`, "muted", "image")}
    ${waitingPhotos > 0 && chipHtml(`Ждут отправки: ${waitingPhotos}`, "local", "cloud-upload")}
    ${isPending && chipHtml("Сохранено на устройстве", "local", "cloud-off")}
    ${expiry && chipHtml(expiry, isExpired(expiresAt) ? "bad" : "muted", "clock")}
    ${photoCount > 0 && chipHtml(`${reviewedCount}/${photoCount}${rating}`, "muted", "star")}
    ${chipHtml(...(WORKFLOWS[workflow] ?? ([workflow, "muted"] as const)))}
    ${sentBackCount > 0 && chipHtml(`Исправить: ${sentBackCount}`, "warn", "undo-2")}
    ${amount ? (paid ? chipHtml("✓ оплачено", "good") : chipHtml(fmtRub(amount), "gold")) : ""}
    ${chipHtml(...clientState(gallery), "eye")}
  </div>`;
}

/**
 * A pending gallery can still take photos, but sharing and deleting are disabled, and extending
 * and review are not drawn at all.
 */
function actionsHtml(gallery: Gallery, isPending: boolean, progress: Progress | undefined): Html {
  const { id, token, photoCount, reviewedCount, canExtend } = gallery;
  const hasEnded = isExpired(gallery.expiresAt);
  // A running upload closes the file input so that a second one cannot start beside it. Once the
  // progress offers a retry, the input opens again, unless the gallery has expired.
  const isClosed = hasEnded || Boolean(progress && !progress.retry);
  const share = { "data-gallery-share": token, "data-gallery-title": titleOf(gallery) };
  // A count of zero is left off, giving plain «Разбор».
  const review = reviewedCount ? `Разбор · ${reviewedCount}` : "Разбор";
  return html`<div class="gallery-actions">
    <label class="btn gallery-upload" aria-disabled="${String(isClosed)}">${icon("upload")}Загрузить фото<input type="file" accept="image/*" multiple data-gallery-upload="${id}"${marksHtml({ disabled: isClosed })}></label>
    ${buttonHtml({ label: "Поделиться ещё раз", icon: "qr-code", marks: { ...share, disabled: hasEnded || isPending || !token } })}
  </div>
  <div class="gallery-more">
    ${canExtend && !isPending && buttonHtml({ label: "Продлить на 2 дня", kind: "quiet", marks: { "data-key": "extend", "data-gallery-extend": id } })}
    ${photoCount > 0 && !isPending && buttonHtml({ label: review, kind: "quiet", marks: { "data-key": "review", "data-gallery-review": id } })}
    ${iconButtonHtml({ label: "Удалить галерею", icon: "trash-2", kind: "quiet", marks: { "data-key": "delete", "data-gallery-del": id, disabled: isPending } })}
  </div>`;
}

/**
 * The retry button and the failure look both depend on `retry` alone.
 */
function progressHtml({ id }: Gallery, { done, total, text, retry }: Progress): Html {
  // 3 of 8 gives 37.5, rounded to 38. The clamp keeps the bar within its track if more is reported
  // done than the total.
  const percent = Math.min(100, Math.max(0, Math.round((done / total) * 100)));
  return html`<div class="${classes("gallery-progress", retry && "has-fail")}" data-gallery-progress="${id}">
    <div class="gallery-progress-track"><div class="gallery-progress-bar" style="width:${percent}%"></div></div>
    <span class="gallery-progress-text" role="status">${text}</span>
    ${retry && html`<button class="btn btn-sm gallery-retry" type="button" data-gallery-retry="${id}">${icon("refresh-cw")}Повторить</button>`}
  </div>`;
}

function cardHtml(gallery: Gallery, progress: Progress | undefined): Html {
  // Either sign is enough: the flag on the record, or an id that belongs to a gallery made on this
  // device.
  const isPending = Boolean(gallery.offlinePending) || isLocalGallery(gallery.id);
  const look = classes("gallery-card", isPending && "is-local", isExpired(gallery.expiresAt) && "is-expired");
  // The key and the id are separate marks: uploads are looked up by the key, while the actions
  // send the id.
  return html`<article class="${look}" data-key="${gallery.key}" data-gallery-id="${gallery.id}"${rowName(titleOf(gallery))} tabindex="0">
    <div class="gallery-head"><span class="gallery-cover">${icon("images")}</span><h2 class="gallery-title">${typed(titleOf(gallery))}</h2></div>
    ${chipsHtml(gallery, isPending)}
    ${gallery.offlineError && html`<p class="gallery-problem">${gallery.offlineError}</p>`}
    ${actionsHtml(gallery, isPending, progress)}
    ${progress && progressHtml(gallery, progress)}
  </article>`;
}

export function galleriesHtml(galleries: readonly Gallery[], uploads: ReadonlyMap<string, Progress>): Html {
  // The map must be keyed by `gallery.key`. A gallery with no entry gets no progress bar, and its
  // upload stays open.
  if (galleries.length) return html`${galleries.map((gallery) => cardHtml(gallery, uploads.get(gallery.key)))}`;
  return html`<div class="empty">${icon("images")}<p>Пока нет галерей. Создай первую — и отдай клиенту ссылку с QR. 📸</p></div>`;
}
