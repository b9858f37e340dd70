// What their cities have brought the regional managers and the regional directors.
import type { RegionalRole } from "../../contracts/network-today";
import { type CityDay, cityDays } from "../director/city-month";
import type { Account, City, KeptHolder, World } from "../ground/world";
import { workOn } from "../summary/periods";
import { daysOpened } from "../workday/days";
import { earnerOn, type Holder, holderOf, holdsCity, REGIONAL_ROLES } from "./holders";

export const SHARE_FIGURES = { regional: "regionalShare", director: "regionalDirectorShare" } as const;

/** One person's role in one city over a month, in whole units of the city's currency. */
export interface Holding {
  city: City;
  role: RegionalRole;
  holder: Holder;
  salary: number;
  /** The amounts as they were marked, whatever became of their days later. */
  paid: number;
  balance: number;
}

/** Whether any day's share can be theirs. It makes no day, so it may be asked for every city. */
export function mayHaveEarned(account: Account, city: City): boolean {
  const kept = [city.seed.terms.holders, ...daysOpened(city).map(({ closedWith }) => closedWith?.holders)];
  const isTheirs = ({ username, accountId }: KeptHolder) => accountId === account.id || username === account.login;
  return holdsCity(account, city) || kept.some((holders) => holders && Object.values(holders).some(isTheirs));
}

/** One for each role's present holder, and for whoever held it on some of the days. */
export function holdingsIn(city: City, month: string, days: readonly CityDay[] = cityDays(city, month)): Holding[] {
  return REGIONAL_ROLES.flatMap((role) => {
    const holdings = new Map<string, Holding>();
    function holdingOf(holder: Holder): Holding {
      const known = holdings.get(holder.username) ?? { city, role, holder, salary: 0, paid: 0, balance: 0 };
      holdings.set(holder.username, known);
      return known;
    }
    holdingOf(holderOf(city, role));
    for (const day of days) {
      const work = workOn(city, day.date);
      const [salary, paid] = [day[SHARE_FIGURES[role]], work.payments[role].markedAmount ?? 0];
      if (!salary && !paid) continue;
      const holding = holdingOf(earnerOn(work, role));
      holding.salary += salary;
      holding.paid += paid;
      holding.balance += salary - paid;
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
