import type { World } from "../ground/world";
import { employeeIdOf } from "../pay/day-people";
import { seededDates, seededPeople } from "../seed/history";
import { daysOpened } from "./days";
import { liveShifts } from "./records";

/** When somebody went out for the first time, in whichever city and also before they had a card; empty for who never has. */
export function firstShiftDate({ cities }: World, employeeId: string): string {
  const dates = cities.flatMap((city) => {
    const opened = daysOpened(city)
      .filter((day) => liveShifts(day).some(({ fields }) => employeeIdOf(city, fields) === employeeId))
      .map(({ date }) => date);
    return seededPeople(city).some(({ id }) => id === employeeId)
      ? [...opened, ...seededDates(city).slice(0, 1)]
      : opened;
  });
  return dates.sort()[0] ?? "";
}
