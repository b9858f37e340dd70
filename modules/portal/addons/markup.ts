/*
 * Turns the day's extra sales and the draft of a new one into markup for the cabinet. One path
 * draws the block on the page from a PortalAddonSales: stock, the button or the reason why it is
 * closed, and the day's posted sales. The other draws the sale dialog from draft lines, in three
 * numbered steps and a total. Nothing is stored here and the document is not touched; amounts stay
 * in minor units until minorMoney formats them for the city.
 */
import type { Html } from "../../../contracts/html";
import type { PortalAddonProduct, PortalAddonSales } from "../../../contracts/portal-checks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { pluralize } from "../../../lib/text";
import { currencySign, fmtRub } from "../cabinet";
import { addonSaleUnitMinor, lineCommission, lineTotal, type SaleDraft, type SaleLine } from "./draft";

/**
 * The cap counts posted sales. New receipts are put at the front of the list in record.ts, so a
 * sale just made is among those shown.
 */
const LISTED_SALES = 4;

const CLOSED_LABELS: Readonly<Record<string, string>> = {
  no_workday: "Ожидаем выход",
  no_shift: "Ожидаем выход",
  not_issued: "Товар пока не выдан",
  sold_out: "Товар закончился",
  closed: "День закрыт",
};

/**
 * fmtRub takes whole units, so 65000 minor units are shown as 650.
 */
export function minorMoney(minor: number): string {
  return fmtRub(minor / 100);
}

/**
 * The alt text is empty because both callers print the product's name right beside the picture,
 * and a screen reader would otherwise hear it twice.
 */
function pictureHtml({ image_url }: PortalAddonProduct): Html {
  return html`<span class="own-addon-picture">${image_url ? html`<img src="${image_url}" alt="" loading="lazy">` : icon("package")}</span>`;
}

function stockHtml(product: PortalAddonProduct): Html {
  return html`<li data-key="${product.id}">
    ${pictureHtml(product)}<p>${typed(product.name)}<span class="note">${product.qty_remaining} шт.</span></p>
  </li>`;
}

/**
 * can_sell alone decides whether the button works; stock_state and reason merely explain a closed
 * one.
 */
function actionHtml({ can_sell, reason, stock_state }: PortalAddonSales): Html {
  if (can_sell)
    return html`<button id="todayAddonOpen" class="btn" type="button" data-addon-open>${icon("plus")}Добавить продажу</button>`;
  // An empty reason falls back to the general sentence, hence || there. A stock_state without a
  // label of its own gives undefined, which ?? turns into the general label.
  return html`<p class="note">${reason || "Раздел доступен. Для продажи руководитель должен выдать товар на смену."}</p>
    <button class="btn is-closed" type="button" disabled>${CLOSED_LABELS[stock_state] ?? "Продажа пока недоступна"}</button>`;
}

/**
 * A sale of several products becomes one line of text, with each quantity before its name and a
 * dot between products.
 */
function saleHtml({ id, items, total_minor }: PortalAddonSales["sales"][number]): Html {
  const lines = items.map(({ quantity, name }) => `${quantity} × ${name}`).join(" · ");
  return html`<li data-key="${id}">${typed(lines)}<b class="amount">${minorMoney(total_minor)}</b></li>`;
}

/**
 * The optional parts are written as a comparison followed by &&, which gives false when there is
 * nothing to draw. Testing the bare number instead would hand a 0 to the template.
 */
export function addonBlockHtml(addons: PortalAddonSales): Html {
  const { products } = addons;
  const gross = addons.totals.gross_minor ?? 0;
  // Filtering comes before cutting, so a sale that is not posted takes none of the four places: of
  // six sales with two unposted, four are still listed.
  const sales = addons.sales.filter(({ status }) => status === "posted").slice(0, LISTED_SALES);
  return html`<div class="own-addon-head">
      <p><b>Допродажи</b><span class="note">Раздел доступен</span></p>
      ${gross !== 0 && html`<b class="figure">${minorMoney(gross)}</b>`}
    </div>
    ${products.length > 0 && html`<ul class="own-addon-stock">${products.map(stockHtml)}</ul>`}
    ${actionHtml(addons)}
    ${sales.length > 0 && html`<div><span class="caption">Сегодня</span><ul class="own-addon-sales">${sales.map(saleHtml)}</ul></div>`}`;
}

function stepHtml(place: number, title: string): Html {
  return html`<span class="sale-step"><span class="count">${place}</span><span>${title}</span></span>`;
}

/**
 * A unit price of 0 counts as not entered yet and gets the recommendation, not the warning. With a
 * threshold of 50000 minor units, 45000 warns and exactly 50000 does not.
 */
function priceNoteHtml({ product, price }: SaleLine): Html {
  const unit = addonSaleUnitMinor(price);
  const isLow = unit > 0 && unit < product.alert_price_minor;
  const note = isLow
    ? `Ниже порога ${minorMoney(product.alert_price_minor)} за штуку — руководителю придёт отметка`
    : `Рекомендовано ${minorMoney(product.recommended_price_minor)} за штуку`;
  return html`<span class="note${isLow && " is-warning"}" data-addon-price-note>${note}</span>`;
}

/**
 * The buttons keep the quantity between 1 and the remaining stock: with 3 pieces left, minus is
 * disabled at 1 and plus at 3. A price under one minor unit marks the field as invalid.
 */
function controlsHtml(line: SaleLine): Html {
  const { quantity, price, product } = line;
  const { name, qty_remaining: available } = product;
  return html`<div class="sale-controls" data-addon-controls>
    <div>
      ${stepHtml(2, "Количество")}
      <div class="sale-stepper">
        <button class="btn btn-icon" type="button" data-addon-qty-step="-1" aria-label="${`Уменьшить количество ${name}`}" ${quantity <= 1 && "disabled"}>${icon("minus")}</button>
        <b data-addon-qty-value aria-live="polite">${quantity}</b>
        <button class="btn btn-icon" type="button" data-addon-qty-step="1" aria-label="${`Увеличить количество ${name}`}" ${quantity >= available && "disabled"}>${icon("plus")}</button>
      </div>
      <span class="note">Максимум ${available} шт.</span>
    </div>
    <div>
      ${stepHtml(3, "Цена за 1 шт.")}
      <span class="input-wrap">
        <input class="input" type="text" inputmode="decimal" autocomplete="off" maxlength="12" value="${price}" data-addon-unit-price
          aria-label="${`Цена за одну штуку ${name}`}" aria-invalid="${String(addonSaleUnitMinor(price) < 1)}">
        <span class="input-unit" aria-hidden="true">${currencySign()}</span>
      </span>
      ${priceNoteHtml(line)}
    </div>
    <p class="sale-result">
      <span><span>За товар</span> <b data-addon-line-total-view>${minorMoney(lineTotal(line))}</b></span>
      <span><span>Тебе</span> <b data-addon-line-commission>${minorMoney(lineCommission(line))}</b></span>
    </p>
  </div>`;
}

/**
 * data-selected carries 1 or 0, while aria-pressed needs the words true or false. The quantity and
 * price controls exist just for a chosen line, so code that looks for them must expect none on the
 * others.
 */
function lineHtml(line: SaleLine): Html {
  const { product, isChosen } = line;
  return html`<div class="sale-line" data-key="${product.id}" data-addon-sale-line data-product-id="${product.id}" data-selected="${Number(isChosen)}">
    <button class="sale-choice" type="button" data-addon-select aria-pressed="${String(isChosen)}">
      ${pictureHtml(product)}
      <span class="sale-name"><b>${typed(product.name)}</b><span class="note">Доступно ${product.qty_remaining} шт. · фотографу ${product.commission_pct}%</span></span>
      <span class="sale-tick">${icon("check")}</span>
    </button>
    ${isChosen && controlsHtml(line)}
  </div>`;
}

export function saleLinesHtml(lines: readonly SaleLine[]): Html {
  return html`<p class="sale-intro">${stepHtml(1, "Выбери товар")}<span class="note">Можно отметить несколько</span></p>
    ${lines.map(lineHtml)}`;
}

/**
 * The count is of sale lines, not of pieces: one product taken three times still reads as one.
 */
export function saleTotalHtml({ items: { length: count }, totalMinor, commissionMinor }: SaleDraft): Html {
  const contents = count
    ? `${count} ${pluralize(count, "товар", "товара", "товаров")} в продаже`
    : "Сначала выбери товар";
  return html`<div><span class="caption">Итого продажи</span><b class="figure">${minorMoney(totalMinor)}</b><span class="note">${contents}</span></div>
    <div><span class="caption">Твоя доля</span><b class="figure">${minorMoney(commissionMinor)}</b></div>`;
}
