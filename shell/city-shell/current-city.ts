/*
 * Works out from `state`, anew at each call, which city the shell is in, and derives its title and
 * time zone.
 */
import type { CityRecord } from "../../contracts/city";
import { cityFacts } from "../../lib/domain/city";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { DEFAULT_CITY } from "../../lib/settings";
import { state } from "../state";

/** A recruiter works only in the cities that their own profile lists. */
export function scopedCities(cities: CityRecord[], profile = state.profile): CityRecord[] {
  // For others the very same array comes back, not a copy.
  return isHiringOnly(profile) ? cities.filter(({ code }) => profile?.cities?.includes(code)) : cities;
}

export function hasCity(cities: readonly CityRecord[], code: string): boolean {
  return cities.some((city) => city.code === code);
}

/**
 * A hiring-only person gets "" when none of their cities is known; others fall back to the first
 * city, then to the default.
 */
export function currentCity(): string {
  if (!isHiringOnly(state.profile)) return state.summaryCity || state.cities[0]?.code || DEFAULT_CITY.code;
  const cities = scopedCities(state.cities);
  return hasCity(cities, state.summaryCity) ? state.summaryCity : (cities[0]?.code ?? "");
}

export const currentCityFacts = () => cityFacts(state.cities, currentCity());
export const currentCityTitle = () => currentCityFacts().title;
export const currentCityTz = () => currentCityFacts().timezone;
