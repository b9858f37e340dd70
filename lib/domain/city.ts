import type { CityRecord } from "../../contracts/city";
import type { Html } from "../../contracts/html";
import { html } from "../dom/html";
import { DEFAULT_CITY, KNOWN_CITIES } from "../settings";
import { storedText } from "../text";

/** What the app goes by for a city, also for one that the list does not hold. */
export function cityFacts(cities: readonly CityRecord[], code: string) {
  const city = [...cities, ...KNOWN_CITIES].find((candidate) => candidate.code === code);
  return {
    title: city?.title || "Город",
    timezone: city?.timezone || DEFAULT_CITY.timezone,
    locale: city?.locale || "ru-RU",
    currency: city?.currency_code || city?.currencyCode || "RUB",
    country: city?.country_code || "RU",
  };
}

function colorDot(color: string): Html {
  return html`<span class="city-dot" style="--city:${color}" aria-hidden="true"></span>`;
}

export function cityColor(code: string): string {
  const key = String(code ?? "")
    .trim()
    .toLowerCase();
  const known = KNOWN_CITIES.find((city) => city.code === key);
  if (known) return known.color;
  const hue = key.split("").reduce((sum, unit) => (sum * 31 + unit.charCodeAt(0)) % 360, 0);
  return `hsl(${hue} 58% 58%)`;
}

export function cityDot(code: string): Html {
  return colorDot(cityColor(code));
}

type CityName = string | null | undefined;

function folded(name: CityName): string {
  return (name ?? "").trim().toLowerCase();
}

/** The code itself for a city that the list does not hold. */
export function cityTitleOrCode(cities: readonly CityRecord[], code: string): string {
  return cities.find((city) => city.code === code)?.title ?? code;
}

/** Empty for a record that belongs to no city. */
export function cityTitleByCode(cities: readonly CityRecord[], code: CityName): string {
  const wanted = storedText(code);
  return wanted && (cities.find((city) => city.code === wanted)?.title || "Город не указан");
}

export function cityTimezoneByCode(cities: readonly CityRecord[], code: CityName): string {
  return cities.find((city) => folded(city.code) === folded(code))?.timezone || DEFAULT_CITY.timezone;
}

/** Records name their city by code or by title. One that the list does not hold is taken for a code. */
export function resolveAuditCityCode(cities: readonly CityRecord[], codeOrTitle: CityName): string {
  const wanted = folded(codeOrTitle);
  const city = cities.find(({ code, title }) => [folded(code), folded(title)].includes(wanted));
  return wanted && city ? folded(city.code) : wanted;
}
