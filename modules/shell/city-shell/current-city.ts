/*
 * Works out which city the shell stands on and which colour a city code gets. The city is computed
 * anew from the passed state on each call: a hiring-only profile is first narrowed to its own
 * cities, while for others the stored choice is taken as it stands.
 */
import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import type { AppState } from "../../../contracts/state";
import { colorDot } from "../../../lib/city";
import { isHiringOnly } from "../../../lib/hiring-only";
import { DEFAULT_CITY, KNOWN_CITIES } from "../../../lib/settings";

export const REMEMBERED_CITY_KEY = "tkr_city";

type CityState = Pick<AppState, "profile" | "cities" | "summaryCity">;

/** A recruiter works only in the cities that their own profile lists. */
export function scopedCities({ profile }: CityState, cities: CityRecord[]): CityRecord[] {
  return isHiringOnly(profile) ? cities.filter(({ code }) => profile?.cities?.includes(code)) : cities;
}

export function hasCity(cities: readonly CityRecord[], code: string): boolean {
  return cities.some((city) => city.code === code);
}

export function currentCity(state: CityState): string {
  if (!isHiringOnly(state.profile)) return state.summaryCity || state.cities[0]?.code || DEFAULT_CITY.code;
  const cities = scopedCities(state, state.cities);
  // A stored choice outside the profile's cities gives way to the first permitted one. With none
  // permitted, `DEFAULT_CITY` is not used as a fallback here.
  return hasCity(cities, state.summaryCity) ? state.summaryCity : (cities[0]?.code ?? "");
}

/** "all" lets the server answer the hiring lists of every city that the person may see. */
export function listScopeCity(state: CityState): string {
  return !isHiringOnly(state.profile) && state.cities.length > 1 ? "all" : currentCity(state);
}

export function cityColor(code: string): string {
  const key = String(code ?? "")
    .trim()
    .toLowerCase();
  const known = KNOWN_CITIES.find((city) => city.code === key);
  if (known) return known.color;
  // The modulo at each step keeps the hue within 0 to 359. An unlisted "ab" goes 97, then 97 * 31
  // + 98 = 3105, which leaves 225.
  const hue = key.split("").reduce((sum, unit) => (sum * 31 + unit.charCodeAt(0)) % 360, 0);
  return `hsl(${hue} 58% 58%)`;
}

export function cityDot(code: string): Html {
  return colorDot(cityColor(code));
}
