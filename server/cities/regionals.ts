// What their cities have brought the regional managers and the regional directors.
import type { RegionalRole } from "../../contracts/network-today";
import { payrollRange } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import type { City, World } from "../ground/world";
import { sumsBetween, workBetween } from "../summary/periods";
import { type Holder, holderOf } from "./holders";

export const SHARE_FIGURES = { regional: "regionalShare", director: "regionalDirectorShare" } as const;

/** One role in one city over a month, in whole units of the city's currency. */
export interface Holding {
  city: City;
  role: RegionalRole;
  salary: number;
  /** The amounts as they were marked, whatever became of their days later. */
  paid: number;
  balance: number;
}

export function holdingsIn(city: City, month: string): Holding[] {
  const period = payrollRange(month, "month");
  const [{ total }, days] = [sumsBetween(city, period), workBetween(city, period)];
  return (["regional", "director"] as const).map((role) => {
    const salary = total[SHARE_FIGURES[role]];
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
