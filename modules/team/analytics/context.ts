import type { Host } from "../../../contracts/host";
import { formatAmount } from "../../../lib/domain/money";
import { currencySign } from "../../../lib/screen/money-field";

/** Whose month the open dialog shows. */
export interface Subject {
  id: string;
  city: string;
  month: string;
}

export interface Currency {
  money(amount: number): string;
  sign: string;
}

/** The dialog's city need not be the current one. */
export function currencyOf(host: Host, city: string): Currency {
  const known = host.state.cities.find(({ code }) => code === city);
  const [currency, locale] = [known?.currency_code || host.city.currency(), known?.locale || host.city.locale()];
  return { money: (amount) => formatAmount(amount, currency, locale), sign: currencySign(currency) };
}
