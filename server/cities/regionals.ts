// Who holds a city as its regional manager or regional director, and what that has brought them.
import { payrollRange } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { findAccount } from "../account/credentials";
import type { Account, City, World } from "../ground/world";
import { sumsBetween, workBetween } from "../summary/periods";

/** Named as the day's payments are. */
export type RegionalRole = "regional" | "director";

const ROLES = {
  regional: { setting: "regionalTelegram", figure: "regionalShare" },
  director: { setting: "regionalDirectorTelegram", figure: "regionalDirectorShare" },
} as const;

export interface Holder {
  /** As the city's settings have it, in lower case; empty when they name nobody. */
  username: string;
  /** Absent while nobody signs in under that name. */
  account?: Account;
}

/** One role in one city over a month, in whole units of the city's currency. */
export interface Holding {
  city: City;
  role: RegionalRole;
  salary: number;
  /** The amounts as they were marked, whatever became of their days later. */
  paid: number;
  balance: number;
}

export function holderOf(city: City, role: RegionalRole): Holder {
  const username = city[ROLES[role].setting].toLowerCase();
  return { username, account: findAccount(city.world, username) };
}

function holdingsIn(city: City, month: string): Holding[] {
  const period = payrollRange(month, "month");
  const [{ total }, days] = [sumsBetween(city, period), workBetween(city, period)];
  return (["regional", "director"] as const).map((role) => {
    const salary = total[ROLES[role].figure];
    const paid = sumOf(days, ({ payments }) => payments[role].markedAmount ?? 0);
    return { city, role, salary, paid, balance: salary - paid };
  });
}

/** In the cities' order. Shares that the settings give to nobody stand under the empty name, so that no sum lacks them. */
export function regionalHolders(world: World, month: string): (Holder & { holdings: Holding[] })[] {
  const holders = new Map<string, Holder & { holdings: Holding[] }>();
  for (const holding of world.cities.flatMap((city) => holdingsIn(city, month))) {
    const holder = holderOf(holding.city, holding.role);
    if (!holder.username && !holding.salary && !holding.paid) continue;
    const known = holders.get(holder.username) ?? { ...holder, holdings: [] };
    known.holdings.push(holding);
    holders.set(holder.username, known);
  }
  return [...holders.values()];
}
