import type { CityRecord } from "../../contracts/city";
import type { Host } from "../../contracts/host";

export const CITY_CLOSED = "Город недоступен для записи";

export function canWriteIn({ state }: Pick<Host, "state">, city: string): boolean {
  return globalThis.TarkelPWA?.pwaHiringCanWrite(state.profile, city) ?? false;
}

/** Where the person may add leads and book interviews. */
export function interviewCities(host: Pick<Host, "state">): CityRecord[] {
  return host.state.cities.filter(({ code }) => canWriteIn(host, code));
}
