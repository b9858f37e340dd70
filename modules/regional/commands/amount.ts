import { withoutCurrency } from "../../../lib/domain/money";

const GROUPED = /^\+?(?:\d+|\d{1,3}(?:[ \u00a0\u202f]\d{3})+)(?:[.,]\d{1,2})?$/;

/** A typed sum with kopecks. It throws, naming the field, at anything that could be read in two ways. */
export function readAmount(text: string, label: string, { isOptional = false } = {}): number {
  const typed = withoutCurrency(text).trim();
  if (!typed && isOptional) return 0;
  if (!GROUPED.test(typed)) throw new Error(`${label}: укажи неотрицательную сумму, например 1 234,56`);
  const hundredths = Math.round(Number(typed.replace(/[ \u00a0\u202f]/g, "").replace(",", ".")) * 100);
  if (!Number.isSafeInteger(hundredths)) throw new Error(`${label}: слишком большая сумма`);
  return hundredths / 100;
}
