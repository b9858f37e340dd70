import type { SignedInProfile } from "../../contracts/profile";
import { asText } from "../parse";
import { DEFAULT_CITY } from "../settings";
import { readSession, readStored, writeSession } from "../storage";
import { citiesInUse } from "./cities-in-use";
import { principalOf } from "./identity";

export const REMEMBERED_CITY_KEY = "tkr_city";

/** The person's, not their rights': a change of these is itself a reason to load the page again. */
const tabCityKey = (profile: SignedInProfile | null) => `tkr_tab_city:${profile && principalOf(profile)}`;

/** The city that this tab has last shown to this person, if it is still among theirs. A new tab has none. */
export function cityOfTab(profile: SignedInProfile | null, cities: readonly { code?: unknown }[]): string | undefined {
  const here = readSession(tabCityKey(profile));
  return here && cities.some(({ code }) => code === here) ? here : undefined;
}

export function keepCityOfTab(profile: SignedInProfile | null, code: string): void {
  writeSession(tabCityKey(profile), code);
}

/**
 * The city that a page opens in: the one from the preferences, else the tab's own, else the last one chosen on this device.
 * A page that is loaded again, as by an update, has its screen in the address and stays in its city whatever is preferred:
 * another tab may have chosen another one since, and the next expense would be that one's.
 */
export function firstCityCode(
  cities: readonly { code?: unknown; is_active?: unknown }[],
  preferred: unknown,
  profile: SignedInProfile | null,
): string {
  const here = cityOfTab(profile, cities);
  if (location.hash && here) return here;
  const inUse = citiesInUse(cities);
  const codes = (inUse.length ? inUse : cities).map(({ code }) => asText(code));
  const wishes = [asText(preferred).trim(), here, readStored(REMEMBERED_CITY_KEY), DEFAULT_CITY.code];
  return wishes.find((code) => code && codes.includes(code)) ?? codes[0] ?? DEFAULT_CITY.code;
}
