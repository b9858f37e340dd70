import type { CityRecord } from "../../contracts/city";
import type { Host } from "../../contracts/host";
import { actingProfile } from "../../lib/acting-profile";

export const CITY_CLOSED = "Город недоступен для записи";

export function canWriteIn(_host: Pick<Host, "state">, city: string): boolean {
  return globalThis.TarkelPWA?.pwaHiringCanWrite(actingProfile(), city) ?? false;
}

/** Where the person may add leads and book interviews. */
export function interviewCities(host: Pick<Host, "state">): CityRecord[] {
  return host.state.cities.filter(({ code }) => canWriteIn(host, code));
}
