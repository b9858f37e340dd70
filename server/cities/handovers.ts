// Yesterday is often closed only in the morning. What is changed by then is no matter of that day: it stays with who had the
// city, and with the shares and rates that they knew.
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { cityRecords } from "../ground/records";
import type { City, Terms } from "../ground/world";
import { presentTerms } from "./shares";

/** Oldest first: by what the days before that date are paid. Earlier versions have noted the people only. */
export const handoversOf = cityRecords((): (Partial<Terms> & { before: string })[] => []);

/** Call it before anything changes in the city's terms, or its leader may no longer lead it. */
export function noteTerms(city: City): void {
  const before = cityOperationalDateIso(city.timezone, new Date(city.world.now()));
  // What held for a part of a day has held for no day.
  if (handoversOf(city).at(-1)?.before !== before) handoversOf(city).push({ before, ...presentTerms(city) });
}

/** First those with which the day ended, then what came after them. None while it runs. */
export function termsSince(city: City, date: string): Partial<Terms>[] {
  return handoversOf(city).filter(({ before }) => date < before);
}
