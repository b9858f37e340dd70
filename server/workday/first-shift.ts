import { isLevelUndecided, levelOnShift } from "../../lib/domain/levels";
import type { Employee, World } from "../ground/world";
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

/** The code of the level by which their shifts of that date are paid, whatever their card says. */
export function levelOn(world: World, { id, level }: Employee, date: string): string {
  if (!isLevelUndecided(level)) return level;
  return levelOnShift({ level_code: level, first_shift_date: firstShiftDate(world, id) }, date);
}
