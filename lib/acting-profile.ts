import type { SignedInProfile } from "../contracts/profile";
import { cityTitleOrCode } from "./domain/city";
import { globals } from "./globals";

/** Who is signed in or, where the app has started without the server, whom it last confirmed on this device. */
export function actingProfile(): SignedInProfile | undefined {
  const { profile } = globals.state;
  return profile?.role ? profile : globalThis.TarkelPWA?.OFFLINE.hiringOfflineIdentity?.profile;
}

/** A photographer has no list of cities: what theirs is called stands in their profile. */
export function knownCityTitle(code: string): string {
  const { city = "", city_title: title = city } = actingProfile() ?? {};
  return cityTitleOrCode([...globals.state.cities, { code: city, title }], code);
}
