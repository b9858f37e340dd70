import type { RegionalRole } from "../../contracts/network-today";
import { stakerOn } from "../arena/records";
import { termsAtEnd } from "../cities/handovers";
import type { City, KeptHolder, Terms } from "../ground/world";
import { workOn } from "../summary/periods";
import { openedDay } from "../workday/days";
import { type PaidDay, ratesOf } from "../workday/finance";
import { agreedTerms } from "../workday/records";

/**
 * By what a day is paid, and to whom. For each of the four, the first of these that names it:
 *
 * 1. A decided duel of cities: the leader's share is whose who has staked it.
 * 2. What the day was closed with, also after it was opened again, unless it is then to be paid anew.
 * 3. The shares that its month was closed with, for a day that never was.
 * 4. Who had the city when the day ended.
 * 5. The present. So a day that nobody led waits for the next leader.
 */
export function termsOn(city: City, date: string): Terms {
  // Nobody has closed a day that they have not opened since the start.
  const day: PaidDay = openedDay(city, date) ?? (date < city.seed.today ? workOn(city, date) : { city, date });
  const [agreed, then] = [agreedTerms(day), termsAtEnd(city, date)];
  const holder = (role: RegionalRole): KeptHolder | undefined => {
    const kept = agreed?.holders?.[role];
    return kept?.username ? kept : then.holders?.[role];
  };
  const none = { username: "" };
  return {
    ...ratesOf(day),
    leader: stakerOn(city, date) ?? agreed?.leader ?? then.leader,
    holders: { regional: holder("regional") ?? none, director: holder("director") ?? none },
  };
}
