// What their cities have brought the regional managers and the regional directors.
import type { RegionalRole } from "../../contracts/network-today";
import { leaderPay } from "../../lib/domain/day-money";
import { sumOf } from "../../lib/domain/money";
import { type CityDay, cityDays } from "../director/city-month";
import type { Account, City, KeptHolder, World } from "../ground/world";
import { termsOn } from "../pay/terms";
import { workOn } from "../summary/periods";
import { daysOpened } from "../workday/days";
import { agreedTerms } from "../workday/records";
import { handoversOf } from "./handovers";
import { HOLDER_SETTINGS, type Holder, holderKept, holderOf, holdsCity, isKept, REGIONAL_ROLES } from "./holders";

/** One person's role in one city over a month, in whole units of the city's currency. */
export interface Holding {
  city: City;
  role: RegionalRole;
  holder: Holder;
  salary: number;
  /** The amounts as they were marked, whatever became of their days later. */
  paid: number;
}

/** In one of the roles, or in both. Give it holdings of one currency. */
export function salaryOf(holdings: readonly Holding[], role?: RegionalRole): number {
  return sumOf(holdings, (holding) => (role && holding.role !== role ? 0 : holding.salary));
}

/** Of every day that keeps some or will, once it is closed. It makes none, so it may be asked for every city. */
function keptHolders(city: City): KeptHolder[] {
  const kept = [city.seed.terms, ...handoversOf(city), ...daysOpened(city).map(agreedTerms)];
  return kept.flatMap((people) => Object.values(people?.holders ?? {}));
}

/** Whether any day's share can be theirs. */
export function mayHaveEarned(account: Account, city: City): boolean {
  return holdsCity(account, city) || keptHolders(city).some((kept) => isKept(kept, account));
}

/**
 * A city may name its manager before they have an account. Then whoever manages users gives them that login: nobody may
 * take it, and the pay that waits for it, by themselves.
 */
export function isLoginAwaited({ cities }: World, login: string): boolean {
  return cities.some((city) => {
    const named = Object.values(HOLDER_SETTINGS).some((setting) => city[setting].trim().toLowerCase() === login);
    return named || keptHolders(city).some((kept) => kept.accountId === undefined && kept.username === login);
  });
}

/** The cities pay whoever bears the login that they name, so a new one goes with its person, not to its next owner. */
export function changeLogin({ cities }: World, account: Account, login: string): void {
  for (const city of cities) {
    for (const setting of Object.values(HOLDER_SETTINGS)) {
      if (city[setting].trim().toLowerCase() === account.login) city[setting] = login;
    }
    for (const kept of keptHolders(city)) if (isKept(kept, account)) kept.accountId = account.id;
  }
  account.login = login;
}

/** Whom a day's share belongs to. */
export function earnerOn(city: City, date: string, role: RegionalRole): Holder {
  return holderKept(city, termsOn(city, date).holders?.[role] ?? { username: "" });
}

/** One for each role's present holder, and for whoever held it on some of the days. */
export function holdingsIn(city: City, month: string, days: readonly CityDay[] = cityDays(city, month)): Holding[] {
  return REGIONAL_ROLES.flatMap((role) => {
    const holdings = new Map<string, Holding>();
    function holdingOf(holder: Holder): Holding {
      const known = holdings.get(holder.username) ?? { city, role, holder, salary: 0, paid: 0 };
      holdings.set(holder.username, known);
      return known;
    }
    holdingOf(holderOf(city, role));
    for (const day of days) {
      const work = workOn(city, day.date);
      const [salary, paid] = [leaderPay(day, role), work.payments[role].markedAmount ?? 0];
      if (!salary && !paid) continue;
      const holding = holdingOf(earnerOn(city, day.date, role));
      holding.salary += salary;
      holding.paid += paid;
    }
    return [...holdings.values()];
  });
}

/** In the cities' order. Shares that the settings give to nobody stand under the empty name, so that no sum lacks them. */
export function regionalHolders(world: World, month: string): (Holder & { holdings: Holding[] })[] {
  const holders = new Map<string, Holder & { holdings: Holding[] }>();
  for (const holding of world.cities.flatMap((city) => holdingsIn(city, month))) {
    const { holder } = holding;
    if (!holder.username && !holding.salary && !holding.paid) continue;
    const known = holders.get(holder.username) ?? { ...holder, holdings: [] };
    known.holdings.push(holding);
    holders.set(holder.username, known);
  }
  return [...holders.values()];
}
