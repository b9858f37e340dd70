// The terms that a city had before each change: its leader, shares and rates. Anna leads Severogorsk until Tuesday, 14 July,
// 09:00, then Boris does. At 10:00 he closes Monday's workday. Monday is still Anna's, and paid by Monday's rates.
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { cityRecords } from "../ground/records";
import type { City, Terms } from "../ground/world";
import { presentTerms } from "./shares";

/** Oldest first: `{ before: "2026-07-14", … }` are the terms of the days up to 13 July. Old records name the people only. */
export const handoversOf = cityRecords("cities.handovers", (): (Partial<Terms> & { before: string })[] => []);

const todayIn = (city: City) => cityOperationalDateIso(city.timezone, new Date(city.world.now()));

/** Only the first change of a day counts: whoever led from 10:00 to 12:00 has not ended any day as its leader. */
export const hasChangedToday = (city: City) => handoversOf(city).at(-1)?.before === todayIn(city);

/** Writes down the present terms. Call it right before they change, or before their leader may lose the city. */
export function noteTerms(city: City): void {
  if (!hasChangedToday(city)) handoversOf(city).push({ before: todayIn(city), ...presentTerms(city) });
}

/** The terms with which that day ended come first, then later ones. Empty if nothing has changed since, as on the running day. */
export function termsSince(city: City, date: string): Partial<Terms>[] {
  return handoversOf(city).filter(({ before }) => date < before);
}
