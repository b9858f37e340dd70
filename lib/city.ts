import type { CityRecord } from "../contracts/city";
import type { Html } from "../contracts/html";
import { html } from "./html";
import { DEFAULT_CITY } from "./settings";

/** What the app goes by for a city, also for one that the list does not hold. */
export function cityFacts(cities: readonly CityRecord[], code: string) {
  const city = cities.find((candidate) => candidate.code === code);
  return {
    title: city?.title || "Город",
    timezone: city?.timezone || DEFAULT_CITY.timezone,
    locale: city?.locale || "ru-RU",
    currency: city?.currency_code || city?.currencyCode || "RUB",
  };
}

export function colorDot(color: string): Html {
  return html`<span class="city-dot" style="--city:${color}" aria-hidden="true"></span>`;
}
