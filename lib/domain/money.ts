// Making a formatter costs far more than using one, and a busy day formats hundreds of sums per paint.
const formatters = new Map<string, Intl.NumberFormat>();

export function currencyFormatter(currency: string, locale: string, digits = 0): Intl.NumberFormat {
  const key = `${locale} ${currency} ${digits}`;
  const formatter =
    formatters.get(key) ??
    new Intl.NumberFormat(locale, {
      style: "currency",
      currency,
      currencyDisplay: "narrowSymbol",
      minimumFractionDigits: digits,
      maximumFractionDigits: digits,
    });
  formatters.set(key, formatter);
  return formatter;
}

/** «42 050», as the browser writes a whole number in Russian. */
export function groupedDigits(amount: number): string {
  return String(amount).replace(/\B(?=(\d{3})+$)/g, "\u00a0");
}

/** Sums in these are written without a formatter, whose first one would hold up the first frame. */
export const CURRENCY_SIGNS: Readonly<Record<string, string>> = { RUB: "₽", KZT: "₸" };

/** «42 050 ₽»: whole units and a true minus. The global `formatMoney` supplies the current city's currency. */
export function formatAmount(value: unknown, currency: string, locale: string): string {
  const amount = Math.round(Number(value)) || 0;
  const sign = locale === "ru-RU" && CURRENCY_SIGNS[currency];
  if (sign && Number.isSafeInteger(amount)) return `${groupedDigits(amount)}\u00a0${sign}`.replace("-", "−");
  try {
    return currencyFormatter(currency, locale).format(amount).replace("-", "−");
  } catch {
    return `${amount.toLocaleString("ru-RU").replace("-", "−")}\u00a0${currency || "RUB"}`;
  }
}

/** A sum in a currency without a sign: «6 307 500 UZS». As a figure it needs more room, for which `.has-code` asks. */
export function hasCode(sum: unknown): boolean {
  return /\d\s[A-Z]{3}\b/.test(String(sum));
}

/** Of hundredths, with the small coins only where there are some: «1 500 ₽», «1 500,50 ₽». Throws for an unknown currency. */
export function formatMinor(minor: number, currency: string, locale = "ru-RU"): string {
  const digits = minor % 100 === 0 ? 0 : 2;
  return currencyFormatter(currency, locale, digits)
    .format(minor / 100)
    .replace("-", "−");
}

/** Whatever was typed, as whole roubles: «1 000,50 ₽» is 1001, and a text that is no number is 0. */
export function parseMoney(value: unknown): number {
  const digits = String(value ?? "")
    .replace(",", ".")
    // With the full stop of «руб.», which is no second decimal point.
    .replace(/\p{L}\.|[^\d.-]/gu, "");
  const amount = Math.round(Number(digits));
  // Adding zero turns the -0 of «-0,5» into 0.
  return Number.isFinite(amount) ? amount + 0 : 0;
}

const AMOUNT = /^(?:-?(?:\d+(?:[.,]\d{0,2})?|[.,]\d{1,2})(?:\p{Sc}|(?:р|руб|тг)\.?)?)?$/iu;

/**
 * What was typed or pasted, without the blanks between its digits. Messengers put invisible marks around a copied sum. A
 * tab stays: it divides two cells of a spreadsheet, whose numbers are not one.
 */
export function withoutBlanks(text: string): string {
  return text.trim().replace(/[^\S\t]|\p{Cf}/gu, "");
}

/** A copied sum without the sign of its currency, for the readers that are stricter than `parseMoney` about the rest. */
export function withoutCurrency(text: string): string {
  return text.replace(/\p{Cf}/gu, "").replace(/(\d)\s*(?:\p{Sc}|(?:р|руб|тг)\.?)\s*$/iu, "$1");
}

/**
 * Whether `parseMoney` would read the text as the person meant it; an empty text means 0. «5о00» and «5,000»
 * do not pass: they would be saved as 500 and 5.
 */
export function isMoneyText(value: unknown): boolean {
  return AMOUNT.test(withoutBlanks(String(value ?? "")));
}

/** The server refuses any larger sum. */
export const MAX_AMOUNT = 100_000_000;

export function isTakingsText(value: unknown): boolean {
  const amount = parseMoney(value);
  return isMoneyText(value) && amount >= 0 && amount <= MAX_AMOUNT;
}

export function sumOf<Item>(items: readonly Item[], amountOf: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + amountOf(item), 0);
}

let plainNumber: Intl.NumberFormat | undefined;

/** «42 050», «−1 250»: a figure in a table, where no currency sign stands. */
export function formatNumber(value: number | null | undefined): string {
  plainNumber ??= new Intl.NumberFormat("ru-RU");
  return plainNumber.format(value || 0).replace("-", "−");
}

/** «2,5 млн», «150 т.», «740»: for a chart's axis, never for an amount that somebody is owed. */
export function formatShortMoney(amount: number): string {
  const size = Math.abs(amount);
  if (size >= 1_000_000) return `${formatNumber(Math.round(amount / 100_000) / 10)}\u00a0млн`;
  return size >= 1000 ? `${formatNumber(Math.round(amount / 1000))}\u00a0т.` : formatNumber(Math.round(amount));
}
