import type { CityRecord } from "../../contracts/city";
import type { Host } from "../../contracts/host";
import { actingProfile } from "../../lib/acting-profile";
import { isArchivedIn } from "../../lib/domain/cities-in-use";

export const CITY_CLOSED = "Город недоступен для записи";

export function canWriteIn({ state }: Pick<Host, "state">, city: string): boolean {
  // The outbox would take a lead there, and the server refuse it later.
  return !isArchivedIn(state.cities, city) && (globalThis.TarkelPWA?.canWriteCity(actingProfile(), city) ?? false);
}

/** Where the person may add leads and book interviews. */
export function interviewCities(host: Pick<Host, "state">): CityRecord[] {
  return host.state.cities.filter(({ code }) => canWriteIn(host, code));
}
