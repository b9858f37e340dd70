import type { CityRecord } from "../../contracts/city";
import type { AppState } from "../../contracts/state";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { DEFAULT_CITY } from "../../lib/settings";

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
  return hasCity(cities, state.summaryCity) ? state.summaryCity : (cities[0]?.code ?? "");
}
