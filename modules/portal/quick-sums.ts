// The usual sums of a check, as buttons. They go by the currency of the cabinet's city, as rates and plans do.
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { formatNumber } from "../../lib/domain/money";
import { quickSums } from "../../lib/domain/usual-money";
import { portalCity } from "./cabinet";

const sums = () => quickSums(portalCity().currency);

/** They add to what stands in the check's dialog. */
export function quickAmountsHtml(): Html {
  return html`${sums().map((sum) => html`<button class="btn" type="button" data-quick="${sum}">+${formatNumber(sum)}</button>`)}`;
}

/** They open the dialog with the sum in it. */
export function quickChecksHtml(): Html {
  return html`${sums()
    .slice(0, 2)
    .map((sum) => html`<button class="btn" type="button" data-check-add="${sum}">+${formatNumber(sum)}</button>`)}
    <button class="btn" type="button" data-check-add aria-label="Другая сумма">${icon("plus")}</button>`;
}
