/**
 * Sums as people type and read them, in whole units.
 *
 *   moneyField({ name: "amount", label: "Сумма", value: expense.amount, currency: expense.currency })
 *   fields.money("amount", { zero: "Укажи сумму больше нуля" })      in a form
 *   const typed = readMoney(input.value); if ("problem" in typed) …   in a field by itself
 *   formatTotals(totalsByCurrency(rows, (row) => row.amount, (row) => row.currency))
 */
import type { Html } from "../../contracts/html";
import { html } from "../dom/html";
import { CURRENCY_SIGNS, currencyFormatter, formatAmount, isMoneyText, parseMoney } from "../domain/money";

/** Each text is what the person reads when the rule is broken. */
export interface MoneyRules {
  /** Refuses 0 and an empty field, which otherwise are 0. */
  zero?: string;
  /** True lets a refund through. */
  negative?: string | true;
  invalid?: string;
  max?: readonly [amount: number, problem: string];
}

/** The sum, or why the text is none. «5о0» and «1,500» are refused, never guessed at. */
export function readMoney(text: string, rules: MoneyRules = {}): { amount: number } | { problem: string } {
  // The app prints a true minus and phones offer dashes; dropping one would turn a refund into spending.
  const typed = text.replace(/[−–—]/g, "-");
  const amount = parseMoney(typed);
  if (!isMoneyText(typed) || !Number.isSafeInteger(amount * 100)) {
    return { problem: rules.invalid ?? "Введи сумму цифрами" };
  }
  if (amount < 0 && rules.negative !== true) {
    return { problem: rules.negative ?? rules.zero ?? "Сумма не может быть отрицательной" };
  }
  if (amount === 0 && rules.zero) return { problem: rules.zero };
  return rules.max && Math.abs(amount) > rules.max[0] ? { problem: rules.max[1] } : { amount };
}

/** A sum as the value of a field: «150 000», and nothing for 0. `readMoney` reads it back. */
export function moneyText(amount: number | null | undefined): string {
  return amount ? Math.round(amount).toLocaleString("ru-RU") : "";
}

export function currencySign(currency: string, locale = "ru-RU"): string {
  const known = CURRENCY_SIGNS[currency];
  if (known) return known;
  try {
    const parts = currencyFormatter(currency, locale).formatToParts(0);
    return parts.find(({ type }) => type === "currency")?.value ?? currency;
  } catch {
    return currency;
  }
}

interface MoneyField {
  name: string;
  label: string;
  /** The record's own, which need not be the open city's. */
  currency: string;
  value?: number | null;
  /** A phone's digit pad has no minus, so such a field gets the full keyboard. */
  signed?: boolean;
}

export function moneyField({ name, label, currency, value, signed }: MoneyField): Html {
  return html`<label class="field">
    <span class="field-label">${label}</span>
    <span class="input-wrap">
      <input class="input" name="${name}" type="text" inputmode="${signed ? "text" : "numeric"}" maxlength="20"
        autocomplete="off" placeholder="0" value="${moneyText(value)}">
      <span class="input-unit" aria-hidden="true">${currencySign(currency)}</span>
    </span>
  </label>`;
}

/** Sums in different currencies are never added up. */
export function totalsByCurrency<Item>(
  items: readonly Item[],
  amountOf: (item: Item) => number,
  currencyOf: (item: Item) => string,
): Map<string, number> {
  const totals = new Map<string, number>();
  for (const item of items) totals.set(currencyOf(item), (totals.get(currencyOf(item)) ?? 0) + amountOf(item));
  return totals;
}

/** «42 050 ₽ · 310 000 ₸». An empty list is 0 in the given currency. */
export function formatTotals(totals: ReadonlyMap<string, number>, currencyIfEmpty = "RUB"): string {
  const sums = [...totals].map(([currency, amount]) => formatAmount(amount, currency, "ru-RU"));
  return sums.join(" · ") || formatAmount(0, currencyIfEmpty, "ru-RU");
}
