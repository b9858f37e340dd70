import { formatAmount } from "../../../lib/domain/money";

const SIGNS: Readonly<Record<string, string>> = { RUB: "₽", KZT: "₸" };

export function currencySign(currency: string): string {
  return SIGNS[currency || "RUB"] ?? currency;
}

/** Whole units in the duel's or the table's own currency, never in that of the open city. */
export function duelMoney(amount: number, currency: string): string {
  return formatAmount(amount, currency || "RUB", "ru-RU");
}
