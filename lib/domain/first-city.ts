import { asText } from "../parse";
import { DEFAULT_CITY } from "../settings";
import { readStored } from "../storage";
import { citiesInUse } from "./cities-in-use";

export const REMEMBERED_CITY_KEY = "tkr_city";

/** The city that a page opens in: the one from the preferences, else the last one chosen on this device. */
export function firstCityCode(cities: readonly { code?: unknown; is_active?: unknown }[], preferred: unknown): string {
  const inUse = citiesInUse(cities);
  const codes = (inUse.length ? inUse : cities).map(({ code }) => asText(code));
  const wishes = [asText(preferred).trim(), readStored(REMEMBERED_CITY_KEY), DEFAULT_CITY.code];
  return wishes.find((code) => code && codes.includes(code)) ?? codes[0] ?? DEFAULT_CITY.code;
}
