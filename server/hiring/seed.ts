import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import type { City } from "../ground/world";

export function seedHiring({ world, timezone, seed: { index } }: City) {
  const { date } = cityWallClock(timezone, new Date(world.startedAt));
  return {
    newLeads: 3 + index * 2,
    interviewDates: [-1, 0, 0, 1, 2].slice(0, 5 - (index % 4)).map((days) => addDaysIso(date, days)),
  };
}
