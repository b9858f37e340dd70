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
 * By what a day is paid, and to whom. The rates, the shares, the leader and the holder of each regional share are looked for
 * one by one, and the first of these sources that has them counts:
 *
 * 1. A decided duel of cities: the leader's share of that day goes to whoever staked it.
 * 2. The terms with which the day was closed. A day that is opened again keeps them, unless somebody chooses the present ones.
 *    In a month that has been closed nobody can.
 * 3. The terms that the city had when the day ended. If it had no leader then, the next one after that day.
 * 4. The terms that the city has now (`present`). So the running day follows every change, and a day without a leader waits for one.
 *
 * Example: Anna leads the city until 14 July, then Boris. 13 July is closed on the 15th, and still goes to Anna (3).
 */
export function termsOn(city: City, date: string, present?: Partial<Terms>): Terms {
  // A day that is not in memory is as its seed makes it: closed if it lies before the server's start, else never closed.
  return termsOf(openedDay(city, date) ?? (date < city.seed.today ? workOn(city, date) : { city, date }), present);
}

export function termsOf(day: PaidDay, present: Partial<Terms> = presentTerms(day.city)): Terms {
  const { city, date } = day;
  const sources = [agreedTerms(day), ...termsSince(city, date), present];
  const holder = (role: RegionalRole): KeptHolder =>
    sources.map((terms) => terms?.holders?.[role]).find((kept) => kept?.username) ?? { username: "" };
  return {
    ...ratesOf(day),
    leader: stakerOn(city, date) ?? sources.find((terms) => terms?.leader)?.leader,
    holders: { regional: holder("regional"), director: holder("director") },
  };
}
