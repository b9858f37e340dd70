import type { RegionalRole } from "../../contracts/network-today";
import { stakerOn } from "../arena/records";
import { termsSince } from "../cities/handovers";
import { presentTerms } from "../cities/shares";
import type { City, KeptHolder, Terms } from "../ground/world";
import { workOn } from "../summary/periods";
import { openedDay } from "../workday/days";
import { type PaidDay, ratesOf } from "../workday/finance";
import { agreedTerms } from "../workday/records";

/**
 * By what a day is paid, and to whom. Whoever has the money for it already stays. For the rates, the shares, the leader and
 * each holder the first of these that names one holds:
 *
 * 1. A decided duel of cities: the leader's share is theirs who has staked it.
 * 2. What the day was closed with. One that is opened again keeps it, unless somebody has chosen the terms of that moment,
 *    which nobody can in a month that has been closed.
 * 3. What the city had when the day ended; where nobody led or held it then, who did so first after it.
 * 4. What it has now. So the running day follows every change, and a day that nobody led waits for the next leader.
 */
export function termsOn(city: City, date: string): Terms {
  // Nobody has closed a day that they have not opened since the start.
  return termsOf(openedDay(city, date) ?? (date < city.seed.today ? workOn(city, date) : { city, date }));
}

export function termsOf(day: PaidDay): Terms {
  const { city, date } = day;
  const sources = [agreedTerms(day), ...termsSince(city, date), presentTerms(city)];
  const holder = (role: RegionalRole): KeptHolder =>
    sources.map((terms) => terms?.holders?.[role]).find((kept) => kept?.username) ?? { username: "" };
  return {
    ...ratesOf(day),
    leader: stakerOn(city, date) ?? sources.find((terms) => terms?.leader)?.leader,
    holders: { regional: holder("regional"), director: holder("director") },
  };
}
