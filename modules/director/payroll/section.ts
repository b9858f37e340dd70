// What the two grids of salary cards share.
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { NETWORK_CURRENCY } from "../../../lib/domain/director";
import { sumOf } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { asNumber } from "../../../lib/parse";
import { panelGridHtml } from "../../../lib/screen/look/panels";
import "./payroll.css";

interface Salary {
  currencyCode: string;
  salary: number;
}

interface Section {
  team: string;
  title: string;
  note: string;
  salaries: readonly Salary[];
  cards: HtmlValue;
}

/**
 * Zero gets no sign, and a negative amount is left to `formatMoney`.
 */
export function signedMoney(amount: number, currency: string): string {
  return `${amount > 0 ? "+" : ""}${globals.formatMoney(amount, currency)}`;
}

/** One amount per currency: they are never added together. */
export function salariesHtml(salaries: readonly Salary[]): Html {
  // A blank code counts as the network's currency, so such salaries join its sum and do not form a
  // nameless one.
  const codeOf = ({ currencyCode }: Salary) => currencyCode || NETWORK_CURRENCY;
  // Sorting keeps the order of currencies independent of the order of salaries. An empty list
  // still yields one code, so the figure shows a zero amount and not a blank.
  const codes = salaries.length ? [...new Set(salaries.map(codeOf))].sort() : [NETWORK_CURRENCY];
  const amounts = codes.map((code, place) => {
    // With RUB as the network's currency, salaries of 100 RUB, 5000 KZT and 50 without a code give
    // 5000 for KZT, then 150 for RUB.
    const total = sumOf(salaries, (each) => (codeOf(each) === code ? asNumber(each.salary) : 0));
    return html`${place > 0 && " · "}<strong>${globals.formatMoney(total, code)}</strong>`;
  });
  return html`<span class="figure">${amounts}</span>`;
}

export function warningHtml(text: string): Html {
  return html`<p class="dirb-rp-note dirb-rp-warning">${icon("triangle-alert")}<span>${text}</span></p>`;
}

/**
 * The total in the heading comes from `salaries` alone and is not checked against `cards`, so a
 * caller has to build both from the same people.
 */
export function sectionHtml({ team, title, note, salaries, cards }: Section): Html {
  return html`<section class="stack">
    <header class="dirb-rp-head">
      <div><p class="caption folds">${team}</p><h3 class="title">${title}</h3><p class="note folds">${note}</p></div>
      <p class="dirb-rp-total"><span class="caption folds">Всего начислено</span>${salariesHtml(salaries)}</p>
    </header>
    ${panelGridHtml(cards)}
  </section>`;
}
