// What the arena's finals move. The amounts of one final add up to zero, and no figure of a city holds them.
import type { Period } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { seededDuels } from "../arena/seed";
import { leaderPostings, photographerPostings } from "../arena/stakes";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import type { Person } from "./payout";

/** A stake won (above 0) or lost, in whole units, on a date on which the city worked. */
export interface DuelPosting extends Person {
  date: string;
  amount: number;
}

/** A stake of the city's own duel, for the account that led the city. */
export interface CityDuelPosting {
  accountId: number;
  date: string;
  amount: number;
}

export function seededDuelPostings(city: City): DuelPosting[] {
  return seededDuels(city.world).finals.flatMap((duel) => photographerPostings(duel, city));
}

/** Every payout reads the list anew, so nothing kept has to be forgotten. */
export const duelPostingsOf = cityRecords("pay.duelPostings", seededDuelPostings);

export function seededCityDuelPostings(city: City): CityDuelPosting[] {
  return seededDuels(city.world).finals.flatMap((duel) => leaderPostings(duel, city));
}

export const cityDuelPostingsOf = cityRecords("pay.cityDuelPostings", seededCityDuelPostings);

/** What duels add to the salary of the city's leader, or take from it. */
export function cityDuelAdjustment(city: City, { from, to }: Period): number {
  const postings = cityDuelPostingsOf(city).filter(({ date }) => from <= date && date <= to);
  return sumOf(postings, ({ amount }) => amount);
}
