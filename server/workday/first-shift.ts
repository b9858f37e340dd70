import type { WorkShiftFields } from "../../contracts/workday-api";
import { isLevelUndecided, levelOnShift } from "../../lib/domain/levels";
import type { City, Employee, World } from "../ground/world";
import { employeeIdOf, personNamed } from "../pay/day-people";
import { firstDayOf, seededDates, seededPeople } from "../seed/history";
import { daysOpened } from "./days";
import { type Day, liveShifts, type Shift } from "./records";
import { shiftsOf } from "./shifts-of";

function openedDatesOf(city: City, employeeId: string): string[] {
  return daysOpened(city)
    .filter((day) => liveShifts(day).some(({ fields }) => employeeIdOf(city, fields) === employeeId))
    .map(({ date }) => date);
}

/** When somebody went out for the first time, in whichever city and also before they had a card; empty for who never has. */
export function firstShiftDate({ cities }: World, employeeId: string): string {
  const dates = cities.flatMap((city) => {
    const opened = openedDatesOf(city, employeeId);
    const seeded = seededPeople(city).find(({ id }) => id === employeeId);
    return seeded ? [...opened, firstDayOf(city.seed, seeded) ?? seededDates(city)[0] ?? ""] : opened;
  });
  return dates.sort()[0] ?? "";
}

/** The first time from a date on. Whoever has worked the seeded past is taken to have done so until its end. */
export function firstShiftSince({ cities }: World, employeeId: string, since: string): string {
  const dates = cities.flatMap((city) => {
    const opened = openedDatesOf(city, employeeId).filter((date) => date >= since);
    const isAtWork = seededPeople(city).some(({ id, status }) => id === employeeId && status === "active");
    return isAtWork && since < city.seed.today ? [...opened, since] : opened;
  });
  return dates.sort()[0] ?? "";
}

/** The first shift of whoever has this one: without a card, by their name in the city. */
export function firstShiftOf(city: City, { fields }: Pick<Shift, "fields">): string {
  const { employeeId, name } = personNamed(city, fields.employee_id, fields.employee_name);
  if (employeeId || !name) return employeeId && firstShiftDate(city.world, employeeId);
  const days = daysOpened(city).filter((day) => shiftsOf(day, { fullName: name }).length);
  return days.map(({ date }) => date).sort()[0] ?? "";
}

/** The code of the level by which their shifts of that date are paid, whatever their card says. */
export function levelOn(world: World, { id, level }: Employee, date: string): string {
  if (!isLevelUndecided(level)) return level;
  return levelOnShift({ level_code: level, first_shift_date: firstShiftDate(world, id) }, date);
}

/** The code by which somebody's shift of that day is paid, if it is no longer their level: a new one counts from the next shift on. */
export function formerLevelOn(day: Day, employee: Employee): string | undefined {
  const level = levelOn(day.city.world, employee, day.date);
  const codes = shiftsOf(day, { employeeId: employee.id, fullName: employee.fullName }).map(
    ({ fields }) => fields.level_code,
  );
  return codes.findLast((code) => code !== level && code !== "IF");
}

/** The code by which a new shift begins, unless somebody chooses another one: no card says the level of whoever has none. */
export function startingLevel({ city, date }: Day, fields: WorkShiftFields): string {
  const { level_code } = fields;
  if (employeeIdOf(city, fields)) return level_code;
  return levelOnShift({ level_code, first_shift_date: firstShiftOf(city, { fields }) }, date);
}
