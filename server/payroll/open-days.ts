// Days that nobody has closed yet, or that were opened again for a correction: their pay is in no row of the payroll.
import type { Period } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import { openDaysWithin } from "../home/alerts";
import { daysOfEmployee, peopleOn } from "../pay/people";
import { isWithin } from "../summary/periods";
import { businessDate, daysOpened, openedDay } from "../workday/days";
import { payeeName } from "./records";

/** That the running day is open goes without saying. */
export function datesLeftOut(city: City, period: Period): string[] {
  const today = businessDate(city);
  const dates = openDaysWithin(city, period).map(({ date }) => date);
  return dates.filter((date) => date < today || openedDay(city, date)?.wasClosed);
}

/** Those of them on which the person worked. */
export function openDatesIn(city: City, employeeId: string, period: Period): string[] {
  return datesLeftOut(city, period).filter((date) =>
    daysOfEmployee(city, employeeId, { from: date, to: date }, { withOpenDays: true }).some(
      ({ isClosed }) => !isClosed,
    ),
  );
}

/** By name, what the days that were opened again pay as they stand. Whoever was paid for one of them did not get too much. */
export function openPayIn(city: City, period: Period): (name: string) => number {
  const openAgain = daysOpened(city).filter(
    ({ date, wasClosed, closedWith }) => wasClosed && !closedWith && isWithin(period, date),
  );
  const people = openAgain.flatMap(({ date }) => peopleOn(city, date));
  return (name) =>
    sumOf(people, (person) => (nameKey(payeeName(city, person)) === nameKey(name) ? Math.max(0, person.payout) : 0));
}
