// How sums, kinds and moments are written. The screen spans cities, so every amount has its own currency.

import type { ExpenseKind } from "../../contracts/expenses";
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { parseTimestamp } from "../../lib/domain/dates";
import { EXPENSE_KIND_LABELS } from "../../lib/domain/expenses";
import { currencyFormatter, formatAmount } from "../../lib/domain/money";
import { chipHtml } from "../../lib/screen/look/controls";
import { formatTotals, totalsByCurrency } from "../../lib/screen/money-field";
import { pluralize } from "../../lib/text";

interface Sum {
  amount: number;
  currencyCode: string;
}

export function kindChipHtml(kind: ExpenseKind): Html {
  return chipHtml(EXPENSE_KIND_LABELS[kind], kind === "ad" ? "info" : "muted");
}

export function expensesText(count: number): string {
  return `${count} ${pluralize(count, "расход", "расхода", "расходов")}`;
}

export function moneyOf({ amount, currencyCode }: Sum): string {
  return formatAmount(amount, currencyCode, "ru-RU");
}

export function totalsOf(sums: readonly Sum[]): Map<string, number> {
  return totalsByCurrency(
    sums,
    ({ amount }) => amount,
    ({ currencyCode }) => currencyCode,
  );
}

/** «42 050 ₽ · 310 000 ₸». */
export function totalOf(sums: readonly Sum[]): string {
  return formatTotals(totalsOf(sums));
}

/** What a person typed, or our own words where they typed nothing. */
export function typedOr(text: string, fallback: string): Html {
  return text ? typed(text) : html`<span class="muted">${fallback}</span>`;
}

/** The journals show minor units too: «1 500,00 ₽». */
export function journalMoney({ amount, currencyCode: currency }: Sum): string {
  try {
    return currencyFormatter(currency, "ru-RU", 2).format(amount).replace("-", "−");
  } catch {
    return formatAmount(amount, currency, "ru-RU");
  }
}

/** By the city's clock; by the device's where the zone is unknown. Nothing for a text that is no moment. */
export function cityMoment(stamp: string, timeZone: string, { withYear = false } = {}): string | undefined {
  const moment = parseTimestamp(stamp);
  const digits = { day: "2-digit", month: "2-digit", hour: "2-digit", minute: "2-digit" } as const;
  const format: Intl.DateTimeFormatOptions = { ...digits, ...(withYear && { year: "numeric" }) };
  try {
    return moment?.toLocaleString("ru-RU", { ...format, timeZone });
  } catch {
    return moment?.toLocaleString("ru-RU", format);
  }
}
