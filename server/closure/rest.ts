// What is still to be sent and paid of a month. No closure waits for it.
import type { MonthRest } from "../../contracts/summary";
import { sumOf } from "../../lib/domain/money";
import { groupedBy } from "../../lib/grouped";
import { citiesOfMonths, cityDays } from "../director/city-month";
import type { World } from "../ground/world";
import { type SettledDay, settledMonth } from "../leaders/salary";
import { unsentOf } from "../summary/payments";

/** What one leader got too much is not taken off what another is owed. A day that nobody led is owed to nobody yet. */
function unpaidLeaders(days: readonly SettledDay[]): number {
  const owed = days.filter(({ isClosed, recipient }) => isClosed && recipient);
  return sumOf(owed, ({ outstanding }) => Math.max(0, outstanding));
}

export function restOf(world: World, month: string): MonthRest[] {
  const cities = groupedBy(citiesOfMonths(world), (city) => city.currencyCode);
  return [...cities].map(([currencyCode, own]) => ({
    month,
    currencyCode,
    company: sumOf(own, (city) => unsentOf(city, cityDays(city, month))),
    leaders: sumOf(own, (city) => unpaidLeaders(settledMonth(city, month).days)),
  }));
}
