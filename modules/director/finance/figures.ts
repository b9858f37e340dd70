// How the view writes its sums, shares and times.
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { parseTimestamp } from "../../../lib/domain/dates";
import { exactTsRu } from "../../../lib/domain/moments";
import { chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { roubles } from "../format";

export function signedRoubles(amount: number): string {
  return `${amount > 0 ? "+" : ""}${roubles(amount)}`;
}

/** A fraction as a percent with one decimal. */
export function sharePercent(fraction: number): number {
  return Math.round(fraction * 1000) / 10;
}

/** What nobody has paid of a month's balance by now: a later month pays first what was carried into it. */
export function leftOf(balance: number, paidLater: number): number {
  return Math.max(Math.min(0, balance), balance - paidLater);
}

/**
 * An owner may be paid in advance, but not by a slip of the keyboard, nor once more for what a later month has paid.
 * Empty for what is left of the balance.
 */
export function beyondBalanceText(amount: number, balance: number, paidLater = 0): string {
  const left = leftOf(balance, paidLater);
  if (amount <= Math.max(0, left)) return "";
  const beyond = roubles(amount - left);
  return left < balance
    ? `Это на ${beyond} больше остатка: в следующих месяцах выплачено ${roubles(paidLater)}.`
    : `Это на ${beyond} больше остатка.`;
}

export function balanceClass(amount: number): string {
  return amount > 0 ? "dir-balance-pos" : amount < 0 ? "dir-balance-neg" : "";
}

export function dirFinanceMoment(value: string | undefined): string {
  return exactTsRu(parseTimestamp(value)) || value || "время не записано";
}

export function authorHtml(name: string | undefined): Html {
  return name ? typed(name) : html`<span>Автор не записан</span>`;
}

/** «Провёл Виктор Лерант · 2 июля 2026 г., 12:00» */
export function deedHtml(verb: string, by: string | undefined, at: string | undefined): Html {
  return html`<p class="note"><span>${verb}</span> ${authorHtml(by)} · <time>${dirFinanceMoment(at)}</time></p>`;
}

export function dirFinanceVoidMeta({ by, at, reason }: { by?: string; at?: string; reason?: string } = {}): Html {
  return html`<div class="dirb-void-meta">
    ${chipHtml("Отменено", "bad")}${deedHtml("Отменил", by, at)}
    <p class="dirb-void-reason">${reason ? typed(reason) : "Причина не записана"}</p>
  </div>`;
}

export function rowButtonHtml(label: string, iconName: string, marks: Marks): Html {
  return iconButtonHtml({ label, icon: iconName, kind: "quiet", isSmall: true, marks });
}

export function receiptLinkHtml(href: string, label?: HtmlValue): Html {
  const marks = marksHtml({ href, title: "Открыть чек", "aria-label": "Открыть чек" });
  return html`<a class="btn btn-quiet btn-sm ${!label && "btn-icon"}" target="_blank" rel="noopener"${marks}>${icon("receipt-text")}${label}</a>`;
}
