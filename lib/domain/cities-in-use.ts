/** Those in which something new can begin. An archived one is listed only until its people are paid and let go. */
export function citiesInUse<City extends { is_active?: unknown }>(cities: readonly City[]): City[] {
  return cities.filter(({ is_active }) => is_active !== false);
}
