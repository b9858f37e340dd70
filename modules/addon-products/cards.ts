/*
 * Turns the loaded catalogue into HTML: a strip of totals, and a list with its count and a card
 * for each product. Nothing is stored here; whether a card's history is open follows from what the
 * caller's `historyOf` returns for its id. The buttons carry `data-addon-…` marks, mostly with the
 * product's id, and the tab's click actions are bound to these.
 */
import type { AddonCatalogue, AddonCategory, CatalogueProduct } from "../../contracts/addon-catalogue";
import type { Html } from "../../contracts/html";
import { type HtmlValue, html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { ADDON_CATEGORY_LABELS } from "../../lib/domain/addon-catalogue";
import { citiesText } from "../../lib/domain/counts";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../lib/screen/look/controls";
import { stripHtml } from "../../lib/screen/look/figures";
import { emptyHtml, panelGridHtml } from "../../lib/screen/look/panels";
import { recordCardHtml } from "../../lib/screen/look/person";
import { DEFAULT_CITY } from "../../lib/settings";
import { pluralize } from "../../lib/text";
import { addonDateTime, addonMoney, economyOf } from "./terms";

/**
 * The `Record` type makes the compiler ask for a picture whenever a category is added.
 */
const PLACEHOLDERS: Readonly<Record<AddonCategory, Html>> = {
  keychain: icon("sparkles", "tone-violet"),
  instant_photo: icon("image", "tone-teal"),
};

/**
 * The number of cities is shown only for a product of the whole network; one with another scope is
 * simply «Активен».
 */
function stateHtml({ active, scope, enabled_city_count }: CatalogueProduct): Html {
  if (!active) return chipHtml("В архиве");
  return chipHtml(scope === "network" ? citiesText(enabled_city_count) : "Активен", "good");
}

function buttonsHtml({ id, active }: CatalogueProduct, isHistoryOpen: boolean): HtmlValue {
  // `aria-expanded` needs the words "true" and "false", hence the conversion to a string.
  const history = { title: "История", "data-addon-history": id, "aria-expanded": String(isHistoryOpen) };
  // Both forms carry the same mark, because the handler takes the direction from the product and
  // not from the button. They need the right to write, as editing does; reading the history does
  // not.
  const toggle = active
    ? {
        label: "Убрать в архив",
        icon: "archive",
        marks: { title: "В архив", "data-addon-toggle": id, "data-requires-write": "" },
      }
    : {
        label: "Вернуть из архива",
        icon: "archive-restore",
        marks: { title: "Вернуть", "data-addon-toggle": id, "data-requires-write": "" },
      };
  return [
    { label: "История товара", icon: "history", marks: history },
    {
      label: "Редактировать товар",
      icon: "pencil",
      marks: { title: "Редактировать", "data-addon-edit": id, "data-requires-write": true },
    },
    toggle,
  ].map((button) => iconButtonHtml({ ...button, kind: "quiet" }));
}

/**
 * An `undefined` history means closed. Its box is drawn all the same, but hidden, so the card
 * keeps one structure in both states.
 */
function addonProductCardHtml(item: CatalogueProduct, history: Html | undefined): Html {
  const { id, name, category, image_url, updated_by_name: author } = item;
  // The company's share can fall below zero, and its figure is then marked "bad"; exactly zero is
  // not.
  const { photographer, company } = economyOf(item);
  // Without a photo the category's icon takes its place, with a request to add one.
  const picture = image_url
    ? html`<img src="${image_url}" alt="${name}" loading="lazy">`
    : html`${PLACEHOLDERS[category]}<span class="note">Добавь фото</span>`;
  return recordCardHtml({
    key: id,
    name,
    marks: { "data-archived": !item.active },
    head: html`<span class="catalogue-picture">${picture}</span>
      <span class="catalogue-name"><span class="note">${ADDON_CATEGORY_LABELS[category]}</span><b>${typed(name)}</b>${stateHtml(item)}</span>`,
    facts: [
      ["Себестоимость", addonMoney(item.cost_minor)],
      ["Рекомендованная", addonMoney(item.recommended_price_minor)],
      ["Алерт ниже", addonMoney(item.alert_price_minor)],
      [`Фотографу ${item.commission_pct}%`, addonMoney(photographer)],
      ["Компании", addonMoney(company), company < 0 ? "bad" : undefined],
    ],
    body: html`<div class="catalogue-foot">
        <span class="note"><span>Изменено ${addonDateTime(item.updated_at)}</span>${author && html` · ${typed(author)}`}</span>
        ${buttonsHtml(item, history !== undefined)}
      </div>
      <div id="addonHistory-${id}" class="catalogue-history" ${!history && "hidden"}>${history}</div>`,
  });
}

/**
 * `??` lets a real zero through as 0; the dash stands only for a figure that has not been loaded.
 */
export function summaryHtml(summary: AddonCatalogue["summary"] | undefined): Html {
  return stripHtml([
    { caption: "Активных", figure: summary?.active ?? "—", note: "товаров в каталоге" },
    { caption: "Моментальные фото", figure: summary?.instant_photos ?? "—", note: "вариантов" },
    { caption: "Городов подключено", figure: summary?.enabled_cities ?? "—", note: "к моментальным фото" },
  ]);
}

export function listHtml(items: readonly CatalogueProduct[], historyOf: (id: string) => Html | undefined): Html {
  // The noun follows the number: four products read «4 позиции».
  const count = `${items.length} ${pluralize(items.length, "позиция", "позиции", "позиций")}`;
  const cards = items.map((item) => addonProductCardHtml(item, historyOf(item.id)));
  // Built on each call but used only for an empty list. Its button has the same mark as the one
  // for a new product, so it needs no handler of its own.
  const empty = emptyHtml({
    icon: "package",
    title: "Каталог пока пуст",
    text: `Создай моментальное фото для сети или брелок для города ${DEFAULT_CITY.title}.`,
    action: buttonHtml({ label: "Добавить первый товар", marks: { "data-addon-new": true } }),
  });
  return html`<header class="toolbar">
      <h3><b>Товары</b> <span id="addonProductsCount" class="muted">${count}</span></h3>
      <span class="toolbar push">${chipHtml("активен", "good")}${chipHtml("архив")}</span>
    </header>
    ${items.length ? panelGridHtml(cards, 280) : html`<div class="panel">${empty}</div>`}`;
}
