// Making a formatter costs far more than using one, and a busy day formats hundreds of sums per paint.
const formatters = new Map<string, Intl.NumberFormat>();

export function currencyFormatter(currency: string, locale: string): Intl.NumberFormat {
  const key = `${locale} ${currency}`;
  const formatter =
    formatters.get(key) ??
    new Intl.NumberFormat(locale, {
      style: "currency",
      currency,
      currencyDisplay: "narrowSymbol",
      minimumFractionDigits: 0,
      maximumFractionDigits: 0,
    });
  formatters.set(key, formatter);
  return formatter;
}

/** «42 050 ₽»: whole units and a true minus. The global `formatMoney` supplies the current city's currency. */
export function formatAmount(value: unknown, currency: string, locale: string): string {
  const amount = Math.round(Number(value)) || 0;
  try {
    return currencyFormatter(currency, locale).format(amount).replace("-", "−");
  } catch {
    return `${amount.toLocaleString("ru-RU").replace("-", "−")}\u00a0${currency || "RUB"}`;
  }
}
