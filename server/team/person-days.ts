// The days that name a person, in every city where they have worked.
import type { World } from "../ground/world";
import { employeeIdOf, personNamed } from "../pay/day-people";
import { sharedOutOn } from "../pay/kept-days";
import { seededDates, seededPeople } from "../seed/history";
import { daysOpened, openedDay, peekDay } from "../workday/days";
import type { Day, Shift } from "../workday/records";

export function isShiftOf({ city }: Day, { fields }: Shift, id: string): boolean {
  return employeeIdOf(city, fields) === id;
}

/** As its photographer, its trainer or the one who referred them. */
function namesPerson(day: Day, shift: Shift, id: string): boolean {
  const { trainee_employee_id, trainee_name, referrer_employee_id } = shift.fields;
  const trainer = personNamed(day.city, trainee_employee_id, trainee_name);
  return isShiftOf(day, shift, id) || trainer.employeeId === id || referrer_employee_id === id;
}

/** For reading only, as `peekDay` is. */
export function daysNaming(world: World, id: string): Day[] {
  return world.cities.flatMap((city) => {
    const history = seededPeople(city).some((person) => person.id === id) ? seededDates(city) : [];
    const untouched = history
      .filter((date) => !openedDay(city, date) && sharedOutOn(city, date).rows.some((row) => row.employeeId === id))
      .map((date) => peekDay(city, date));
    return [...untouched, ...daysOpened(city).filter((day) => day.shifts.some((shift) => namesPerson(day, shift, id)))];
  });
}
