// Yesterday is often closed only in the morning. If somebody else was given the city by then, it is still the day of who had it.
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { cityRecords } from "../ground/records";
import type { City, Terms } from "../ground/world";
import { presentTerms } from "./shares";

type People = Pick<Terms, "leader" | "holders">;

/** Oldest first. The people are those of the days before that date. */
export const handoversOf = cityRecords((): (People & { before: string })[] => []);

/** Call it before the city's leader or one of its holders changes, or may no longer lead it. */
export function noteHandover(city: City): void {
  const before = cityOperationalDateIso(city.timezone, new Date(city.world.now()));
  const { leader, holders } = presentTerms(city);
  // Whoever had it for a part of a day had no day of it.
  if (handoversOf(city).at(-1)?.before !== before) handoversOf(city).push({ before, leader, holders });
}

/** How many handovers a day's date comes after, where that is decided and not told by the calendar. */
const decidedAfter = cityRecords(() => new Map<string, number>());

/** For a day that is opened again to be paid anew: so a leader who was named by mistake can be put right later on, too. */
export function giveToPresent(city: City, date: string): void {
  decidedAfter(city).set(date, handoversOf(city).length);
}

/** Those of the day's end, and where it had none, the present ones. */
export function termsAtEnd(city: City, date: string): Terms {
  const present = presentTerms(city);
  const later = handoversOf(city).slice(decidedAfter(city).get(date));
  const then = later.find(({ before }) => date < before);
  return { ...present, leader: then?.leader ?? present.leader, holders: then?.holders ?? present.holders };
}
