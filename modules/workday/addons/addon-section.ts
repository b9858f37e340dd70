/*
 * Builds the add-on section of a workday row: the stepper for each product handed out, and the
 * sales made so far. Everything is read from the shared day state by the row's saved id, and
 * nothing here changes that state or sends a request. The buttons only carry ids and deltas in
 * data attributes for handlers elsewhere. Amounts arrive in minor units and pass through one
 * formatter, which the correction dialog uses as well.
 */
import type { AddonIssueStock, AddonProduct, AddonSale, AddonShift } from "../../../contracts/addons";
import type { Html } from "../../../contracts/html";
import type { WorkdayRow } from "../../../contracts/workday";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";
import { globals } from "../../../lib/globals";
import { state } from "../page";
import { mayEdit } from "../write-right";

/** Add-ons are sold in the city's own currency, like everything else on its day. */
export function addonMoney(minor: number | undefined): string {
  // Divides by 100, so 12345 is formatted as 123.45. A missing amount is shown as zero and not as
  // a gap.
  return globals.formatMoney((minor ?? 0) / 100);
}

export function addonShiftData(row: WorkdayRow): AddonShift {
  return state.addonDay.shifts[String(row.savedId)] ?? { issued: [], sales: [], totals: {} };
}

export function stockOf(row: WorkdayRow, productId: string): AddonIssueStock {
  const stock = addonShiftData(row).issued.find(({ id }) => id === productId);
  // A product that was never handed out to this shift counts as zero throughout, so its row can
  // still be drawn and its first issue counted from 0.
  return stock ?? { id: productId, qty_issued: 0, qty_sold: 0, qty_remaining: 0 };
}

function issueRowHtml(product: AddonProduct, stock: AddonIssueStock, editable: boolean): Html {
  // Without the right to edit this gives false instead of a button, and only the quantity remains
  // between the two places. The minus is disabled at zero issued, so a press cannot ask for less
  // than nothing.
  const step = (delta: number, label: string, mark: Html) =>
    editable &&
    html`<button class="btn btn-sm btn-icon" type="button" data-addon-issue="${product.id}" data-addon-delta="${delta}" aria-label="${label}"${delta < 0 && !stock.qty_issued && " disabled"}>${mark}</button>`;
  // `map` also passes an index, which `addonMoney` ignores because it takes a single argument.
  const [recommended, alert] = [product.recommended_price_minor, product.alert_price_minor].map(addonMoney);
  return html`<li class="addon-issue" data-key="${product.id}">
    <span class="addon-picture">${product.image_url ? html`<img src="${product.image_url}" alt="" loading="lazy">` : icon("package")}</span>
    <span class="addon-about">
      <b data-i18n-skip>${product.name}</b>
      <span class="note"><span>${product.category_label || "Товар"}</span> · <span>рекомендовано ${recommended}</span> · <span>алерт ниже ${alert}</span></span>
    </span>
    <span class="addon-sold caption">продано ${stock.qty_sold}</span>
    <span class="addon-stepper" role="group" aria-label="Выдано">
      ${step(-1, `Уменьшить: ${product.name}`, icon("minus"))}<output>${stock.qty_issued}</output>${step(1, `Увеличить: ${product.name}`, icon("plus"))}
    </span>
  </li>`;
}

/**
 * A voided sale stays in the list with its amount and lines, but loses its controls. Its chip
 * takes precedence, so a voided sale below the threshold is marked only as voided.
 */
function saleRowHtml(sale: AddonSale, editable: boolean): Html {
  const voided = sale.status === "voided";
  // Serves twice: as the visible text, and as the name that tells this sale's buttons from those
  // of the next.
  const lines = sale.items.map((line) => `${line.quantity} × ${line.name}`).join(" · ");
  const controls = html`<button class="btn btn-sm btn-quiet btn-icon" type="button" data-addon-correct="${sale.id}" aria-label="Исправить продажу" title="Исправить">${icon("pencil")}</button><button class="btn btn-sm btn-quiet btn-icon" type="button" data-addon-delete="${sale.id}" data-requires-write aria-label="Удалить продажу" title="Удалить">${icon("trash-2")}</button>`;
  return html`<li class="addon-sale${voided && " is-voided"}" data-record data-key="${sale.id}" data-addon-sale-id="${sale.id}">
    <span class="addon-about">
      <span class="addon-sale-lines"><b class="amount">${addonMoney(sale.total_minor)}</b> <span data-i18n-skip>${lines}</span></span>
      <span class="note">фотографу ${addonMoney(sale.commission_minor)} · компании ${addonMoney(sale.company_minor)}</span>
    </span>
    ${voided ? html`<span class="chip">аннулирована</span>` : sale.below_alert && html`<span class="chip tone-warn">ниже порога</span>`}
    ${!voided && editable && html`<span class="addon-sale-actions"${rowName(lines)}>${controls}</span>`}
  </li>`;
}

function stockHtml(row: WorkdayRow): Html {
  // Stock is kept under the saved id, so a row that was never saved has nothing to hand out
  // against.
  if (row.savedId === null) return html`<p class="caption">Сохрани выход, чтобы выдать товар.</p>`;
  const { products } = state.addonDay;
  const { sales } = addonShiftData(row);
  const editable = mayEdit();
  // The right to edit is read once for the whole section, so steppers and sale controls appear or
  // vanish together.
  const issues = products.map((product) => issueRowHtml(product, stockOf(row, product.id), editable));
  // The two lists are independent: past sales stay visible even when no product is active any more
  // and the hint takes the place of the steppers.
  return html`${products.length ? html`<ul class="addon-issues list">${issues}</ul>` : html`<p class="caption">Сначала добавь активные товары в Настройки → Допродажи.</p>`}
    ${sales.length > 0 && html`<ul class="addon-sales list">${sales.map((sale) => saleRowHtml(sale, editable))}</ul>`}`;
}

export function addonWorkdaySectionHtml(row: WorkdayRow): Html {
  // With add-ons switched off for the day the section is empty, heading included.
  if (!state.addonDay.enabled) return html``;
  // Both a missing turnover and one of 0 leave the heading without an amount; the `Boolean` below
  // keeps a bare 0 from reaching the template.
  const turnover = addonShiftData(row).totals.gross_minor;
  return html`<section class="beta-sect workday-sect-addons">
    <h4><span>Допродажи</span>${Boolean(turnover) && html` · <span class="amount">${addonMoney(turnover)}</span>`}</h4>
    ${stockHtml(row)}
  </section>`;
}
