/*
 * Turns the list of active galleries into the markup of the manager's screen: the filter pills,
 * the totals, the city choice and the grid of cards. The functions keep no state and attach no
 * handlers. What can be pressed carries a `data-gm-` mark, often with the gallery's id, by which
 * the screen can tell what was meant. `gridHtml` expects a list that is already filtered and uses
 * the view only to word an empty result. Names and messages that people wrote go through `typed`
 * where they are shown as text.
 */
import type { ManagerGallery } from "../../contracts/galleries";
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { rowName } from "../../lib/dom/row-name";
import { WORKFLOWS } from "../../lib/domain/gallery-workflows";
import { buttonHtml, chipHtml, iconButtonHtml, pillsHtml } from "../../lib/screen/look/controls";
import { stripHtml } from "../../lib/screen/look/figures";
import { emptyHtml } from "../../lib/screen/look/panels";
import { avatarHtml } from "../../lib/screen/look/person";
import { pluralize } from "../../lib/text";
import { ALL, citiesOf, closesSoon, expiryMeta, isWorkflow, type ListView } from "./record";
import "./galleries.css";

/**
 * The `value` is what a pill carries in its mark, so it has to agree with the names that the
 * list's filter knows.
 */
const QUICK_FILTERS = [
  { value: "all", label: "Все" },
  { value: "photos", label: "С фото" },
  { value: "expiring", label: "До 12 часов" },
  { value: "unreviewed", label: "Ждут разбора" },
  { value: "changes", label: "Нужны правки" },
  { value: "ready", label: "Готовы" },
];

export const quickFiltersHtml = (chosen: string) =>
  pillsHtml({ label: "Быстрые фильтры", mark: "data-gm-filter", chosen, choices: QUICK_FILTERS });

/**
 * Counts just the galleries it is given, so the caller decides whether the totals follow the
 * filters.
 */
export function figuresHtml(galleries: readonly ManagerGallery[]): Html {
  const photoCount = galleries.reduce((sum, gallery) => sum + gallery.photoCount, 0);
  return stripHtml([
    { caption: "Активно", icon: "images", figure: galleries.length },
    { caption: "Фотографий", icon: "image", figure: photoCount },
    { caption: "Закроются скоро", icon: "clock", tone: "warn", figure: galleries.filter(closesSoon).length },
    { caption: "Городов", icon: "map-pin", figure: citiesOf(galleries).length },
  ]);
}

/**
 * Each city is a pair of code and title, with the choice of all cities put first. If `chosen` is
 * not among the codes, no option is marked as selected.
 */
export function cityOptionsHtml(galleries: readonly ManagerGallery[], chosen: string): Html {
  const cities = [["all", "Все города"], ...citiesOf(galleries)];
  return html`${cities.map(
    ([code, title]) =>
      html`<option value="${code}" data-key="${code}" ${code === chosen && "selected"}>${title}</option>`,
  )}`;
}

function coverHtml({ id, title, coverUrl, photoCount, ...gallery }: ManagerGallery): Html {
  const { workflowStatus } = gallery;
  // A status that `WORKFLOWS` does not know is shown as its raw text in a muted chip, so a new one
  // from the server does not break the card.
  const workflow = isWorkflow(workflowStatus) ? WORKFLOWS[workflowStatus] : ([workflowStatus, "muted"] as const);
  // Used when there is no cover address: with photos the cover is still to come, with none the set
  // itself is being prepared.
  const missing = photoCount ? "Обложка появится при загрузке" : "Подборка готовится";
  return html`<button class="gm-cover" type="button" data-gm-open="${id}">
    <span class="sr-only">Открыть ${title}</span>
    <span class="gm-cover-missing"${coverUrl && html` aria-hidden="true"`}>${icon("image")}<span>${coverUrl ? "Обложка недоступна" : missing}</span></span>
    ${coverUrl && html`<img src="${coverUrl}" alt="" loading="lazy" decoding="async">`}
    <span class="gm-cover-chips">
      ${chipHtml(photoCount, "muted", "image")}${chipHtml(...expiryMeta(gallery), "clock")}${chipHtml(...workflow)}
    </span>
  </button>`;
}

/**
 * The amount is looked at first: a gallery with none reads as free of charge whatever `paid` says.
 * The price appears only while payment is due.
 */
function paymentHtml({ amount, paid }: ManagerGallery, price: string): Html {
  if (!amount) return chipHtml("Без оплаты");
  return paid ? chipHtml("Оплачено", "good") : chipHtml(price, "gold");
}

/** Leads to the photo that was answered on. */
function answerHtml({ id, answer }: ManagerGallery): Html | undefined {
  // With a `count` of 3 the caption gives the number, but the button still shows one message and
  // leads to one photo.
  if (!answer) return undefined;
  const { photoId, body, count } = answer;
  return html`<button class="gm-answer" type="button" data-gm-answer="${photoId}" data-gallery="${id}">
    ${icon("message-circle")}<span><span class="note">${count > 1 ? `Ответы фотографа: ${count}` : "Ответ фотографа"}</span> ${typed(body)}</span>
  </button>`;
}

function cardHtml(gallery: ManagerGallery, price: string): Html {
  const { id, title, photographer, cityTitle, photoCount, reviewedCount, averageRating, url, downloadUrl } = gallery;
  // A missing average leaves a falsy entry, which `filter(Boolean)` drops below, so no stray
  // separator is drawn for it.
  const facts = [
    `${photoCount} ${pluralize(photoCount, "кадр", "кадра", "кадров")}`,
    `разобрано ${reviewedCount}`,
    averageRating && `★ ${averageRating.toFixed(1)}`,
  ];
  const link = (href: string, label: string, name: string, marks: Html) =>
    html`<a class="btn btn-quiet btn-icon" href="${href}" aria-label="${label}" title="${label}" ${marks}>${icon(name)}</a>`;
  // Both the client link and the copy button depend on `url`, and the ZIP link on `downloadUrl`,
  // so a gallery without them keeps just the buttons to view and to delete.
  return html`<article class="card gm-card" data-key="${id}" data-gm-id="${id}"${rowName(title)}>
    ${coverHtml(gallery)}
    <div class="gm-card-body">
      <p class="note">${cityTitle}</p>
      <header><h3 class="title">${typed(title)}</h3>${paymentHtml(gallery, price)}</header>
      <div class="gm-author">${avatarHtml({ name: photographer, size: "sm" })}<span>${photographer ? typed(photographer) : html`<span>Фотограф не указан</span>`}<span class="note">${dotted(facts.filter(Boolean))}</span></span></div>
      ${answerHtml(gallery)}
    </div>
    <footer>
      ${buttonHtml({ label: "Смотреть", icon: "eye", marks: { "data-gm-open": id } })}
      ${url && link(url, "Открыть клиентскую ссылку", "external-link", html`target="_blank" rel="noopener noreferrer"`)}
      ${downloadUrl && link(downloadUrl, "Скачать галерею ZIP", "download", html`download`)}
      ${url && iconButtonHtml({ label: "Скопировать ссылку", icon: "copy", kind: "quiet", marks: { "data-gm-copy": id } })}
      ${iconButtonHtml({ label: "Удалить галерею", icon: "trash-2", kind: "quiet", marks: { "data-gm-delete": id, "data-requires-write": true } })}
    </footer>
  </article>`;
}

function emptyGridHtml({ filter, city, search }: ListView): Html {
  // A search of spaces alone counts as no search. With nothing narrowed down, an empty list means
  // that there are no active galleries.
  if (filter === ALL.filter && city === ALL.city && !search.trim()) {
    return emptyHtml({
      icon: "images",
      title: "Активных галерей пока нет",
      text: "Новые подборки появятся здесь сразу после создания фотографом.",
    });
  }
  // Here something narrows the list, so the reset button is offered. In the case above there would
  // be nothing to reset.
  return emptyHtml({
    icon: "search",
    title: "Ничего не найдено",
    text: "Сбрось фильтры или измени запрос.",
    action: buttonHtml({ label: "Сбросить фильтры", marks: { "data-gm-reset": true } }),
  });
}

/** `priceOf` words an amount in the currency of the gallery's own city. */
export function gridHtml(
  galleries: readonly ManagerGallery[],
  view: ListView,
  priceOf: (gallery: ManagerGallery) => string,
): Html {
  // The price is worked out per gallery, because one list may hold cities with different
  // currencies.
  if (!galleries.length) return emptyGridHtml(view);
  return html`<div class="gm-grid">${galleries.map((gallery) => cardHtml(gallery, priceOf(gallery)))}</div>`;
}
