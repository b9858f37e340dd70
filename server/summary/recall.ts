// Two years of forty cities are made up at the first read over them, which takes longer than a page waits for it.
import type { World } from "../ground/world";
import { sharedOutOn } from "../pay/kept-days";
import { seededDates } from "../seed/history";
import { workOn } from "./periods";

/** Does it ahead, a day of a city at a time, the newest first. `pause` lets the requests that have come meanwhile pass. */
export async function recallHistory({ cities }: World, pause: () => Promise<unknown>): Promise<void> {
  const days = cities.flatMap((city) => seededDates(city).map((date) => ({ city, date })));
  for (const { city, date } of days.sort((one, other) => (one.date < other.date ? 1 : -1))) {
    workOn(city, date);
    await pause();
    sharedOutOn(city, date);
    await pause();
  }
}
