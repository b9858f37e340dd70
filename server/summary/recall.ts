// Two years of forty cities are made up at the first read over them, which takes longer than a page waits for it.
import { payrollRange } from "../../lib/domain/calendar";
import { wholeHistory } from "../gamification/days";
import type { World } from "../ground/world";
import { shareOutAndKeep } from "../pay/kept-days";
import { untouchedWork } from "../pay/months";
import { seededDates } from "../seed/history";
import { peekDay } from "../workday/days";
import { workAndKeep } from "./periods";

/** Does it ahead, a day of a city at a time, the newest first. `pause` lets the requests that have come meanwhile pass. */
export async function recallHistory({ cities }: World, pause: () => Promise<unknown>): Promise<void> {
  const days = cities.flatMap((city) => seededDates(city).map((date) => ({ city, date })));
  for (const { city, date } of days.sort((one, other) => (one.date < other.date ? 1 : -1))) {
    const day = peekDay(city, date);
    workAndKeep(day);
    shareOutAndKeep(day);
    await pause();
    if (!date.endsWith("-01")) continue;
    untouchedWork(city, payrollRange(date.slice(0, 7), "month"));
    await pause();
  }
  // The leaderboards ask for everybody's whole career.
  for (const city of cities) {
    untouchedWork(city, wholeHistory(city));
    await pause();
  }
}
