// Sums as they are typed on this view. Both readers answer NaN for a text that they refuse.
import { isMoneyText, withoutBlanks } from "../../../lib/domain/money";

export const NON_ZERO_AMOUNT = "Укажи ненулевую сумму. Минус означает возврат в кассу.";

function compact(text: string): string {
  return withoutBlanks(text).replace(/[\u2010-\u2015\u2212\ufe58\ufe63\uff0d]/g, "-");
}

/** Whole roubles with one sign at most. Kopecks are refused, not rounded. */
export function parseDirExpenseAmount(value: string | null | undefined): number {
  const text = compact(value ?? "");
  const amount = /^[+-]?\d+$/.test(text) ? Number(text) : Number.NaN;
  return Number.isFinite(amount) ? amount : Number.NaN;
}

/** Kopecks are rounded. «5,000» may mean five thousand, so it is refused. */
export function ddbtParseSigned(value: string | null | undefined): number {
  const text = compact(value ?? "").replace(/₽|^\+/g, "");
  return text && isMoneyText(text) ? Math.round(Number(text.replace(",", "."))) + 0 : Number.NaN;
}
