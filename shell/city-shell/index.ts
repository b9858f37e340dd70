// The manager shell works in one city at a time. The list and the choice themselves live in the app's state.
import { cityFacts } from "../../lib/domain/city";
import { formatAmount } from "../../lib/domain/money";
import { expose } from "../../lib/globals";
import { currencySign } from "../../lib/screen/money-field";
import { state } from "../state";
import { selectCity } from "./city-change";
import { refreshCities } from "./city-list";
import { currentCity, currentCityFacts } from "./current-city";

/**
 * The code is trimmed and lowercased before the lookup, so " Aksai " finds "aksai". Without a code
 * the lookup is made with an empty one.
 */
function cityMoneyMeta(code: string | undefined): { currency: string; locale: string } {
  const { currency, locale } = cityFacts(state.cities, (code ?? "").trim().toLowerCase());
  return { currency, locale };
}

function formatCityMoney(value: unknown, code: string | undefined): string {
  const { currency, locale } = cityMoneyMeta(code);
  return formatAmount(value, currency, locale);
}

/**
 * The defaults are evaluated at each call, so the sign follows the current city after a switch.
 */
function cityCurrencySymbol(currency = currentCityFacts().currency, locale = currentCityFacts().locale): string {
  return currencySign(currency, locale);
}

expose({
  currentCity,
  // Exposed as a function, because a plain value would keep the locale of the city at load time.
  currentCityLocale: () => currentCityFacts().locale,
  cityMoneyMeta,
  formatCityMoney,
  cityCurrencySymbol,
  selectCity,
  refreshCities,
});
