// Who holds a city as its regional manager or regional director. The city's settings name them, and nothing else does.
// A closed day keeps whom they named then: a city that changes hands takes no earnings along.
import type { RegionalRole } from "../../contracts/network-today";
import { seesCity } from "../ground/rights";
import type { Account, City, KeptHolder, Terms } from "../ground/world";

export const REGIONAL_ROLES = ["regional", "director"] as const satisfies readonly RegionalRole[];
export const HOLDER_SETTINGS = { regional: "regionalTelegram", director: "regionalDirectorTelegram" } as const;

export interface Holder {
  /** As the city's settings have it, in lower case; empty when they name nobody. */
  username: string;
  /** Absent while nobody signs in under that name. */
  account?: Account;
}

export function holderOf(city: City, role: RegionalRole): Holder {
  const username = city[HOLDER_SETTINGS[role]].trim().toLowerCase();
  return { username, account: city.world.accounts.find(({ login }) => username && login === username) };
}

/** A copy, for a closed day to keep. */
export function presentHolders(city: City): Terms["holders"] {
  const kept = (role: RegionalRole): KeptHolder => {
    const { username, account } = holderOf(city, role);
    return { username, accountId: account?.id };
  };
  return { regional: kept("regional"), director: kept("director") };
}

/** One who had no account yet is known by the name alone. */
export function isKept({ username, accountId }: KeptHolder, { id, login }: Account): boolean {
  return accountId === undefined ? login === username : id === accountId;
}

/** Whoever bears the kept name by now. */
export function holderKept({ world }: City, kept: KeptHolder): Holder {
  const account = world.accounts.find((each) => kept.username && isKept(kept, each));
  return { username: account?.login ?? kept.username, account };
}

export function holdsCity(account: Account, city: City, role?: RegionalRole): boolean {
  const roles = role ? [role] : REGIONAL_ROLES;
  return roles.some((each) => holderOf(city, each).account === account);
}

/** To hold a city opens nothing by itself: whoever has lost the access to it does not have it here either. */
export function ownHeldCities(cities: readonly City[], account: Account): City[] {
  return cities.filter((city) => seesCity(account, city) && holdsCity(account, city));
}
