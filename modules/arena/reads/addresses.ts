// A command names the read that it stands on, so each address is put together in one place.
import { withQuery } from "../../../lib/net/api";

export const DUELS = "/api/work-day/duels";
export const CITY_DUELS = "/api/work-day/city-duels";
export const TEMPLATES = `${DUELS}/templates`;
export const SEASONS = `${DUELS}/seasons`;
export const SEASONS_READ = `${SEASONS}?includeArchived=1`;
/** Of finals: the server lists no older ones. */
export const MOST_ARCHIVED = 300;
export const MOST_REMEMBERED = 200;
export const CANDIDATES = `${DUELS}/participants?scope=network`;

export function networkAddress(city: string, date: string): string {
  return withQuery(DUELS, { scope: "network", date, city, limit: "300" });
}

export function cityDuelsAddress(city: string, date: string): string {
  return withQuery(CITY_DUELS, { city, date });
}

export function archiveAddress(seasonId: string): string {
  return withQuery(`${DUELS}/archive`, {
    scope: "network",
    ...(seasonId && { seasonId }),
    limit: String(MOST_ARCHIVED),
  });
}
