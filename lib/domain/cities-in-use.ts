import { oncePerRecord } from "../once";

/** Those in which something new can begin. An archived one is listed only until its people are paid and let go. */
export function citiesInUse<City extends { is_active?: unknown }>(cities: readonly City[]): City[] {
  return cities.filter(({ is_active }) => is_active !== false);
}

/** What of the list says how far somebody reaches: a city's new share or title interrupts nobody's work. */
export const reachOf = oncePerRecord((cities: readonly { code: string; is_active?: unknown }[]) =>
  cities.map(({ code, is_active }) => [code, is_active !== false]),
);

/** It only pays what it owes. */
export function isArchivedIn(cities: readonly { code: string; is_active?: unknown }[], city: string): boolean {
  return cities.some(({ code, is_active }) => code === city && is_active === false);
}
