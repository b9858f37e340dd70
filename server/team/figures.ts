// What each person of a city has taken over a period's closed days.
import type { StaffFigures } from "../../contracts/team";
import { type Period, payrollRange } from "../../lib/domain/calendar";
import { isCalendarDate } from "../../lib/domain/dates";
import { asText } from "../../lib/parse";
import { readDate, readMonth } from "../ground/fields";
import type { Body } from "../ground/http";
import type { City } from "../ground/world";
import { noFigures, type Person, type PersonFigures } from "../pay/payout";
import { sumsByPerson } from "../pay/people";
import { businessDate } from "../workday/days";

/** Takings and hours of the same shifts: one that lacks a time would otherwise raise the rate. */
export function takingsPerHour({ timedRevenue, minutes }: PersonFigures): number | null {
  return minutes > 0 ? Math.round((timedRevenue * 60) / minutes) : null;
}

/** By `from` and `to`, else by `month`, else the running month. Day 31 is the end of any month. */
export function readPeriod({ from, to, month }: Body, city: City): Period {
  if (!from && !to) return payrollRange(readMonth(month || businessDate(city).slice(0, 7)), "month");
  const end = asText(to);
  const isPastMonthEnd = end.endsWith("-31") && !isCalendarDate(end);
  const last = isPastMonthEnd ? payrollRange(readMonth(end.slice(0, 7)), "month").to : readDate(end);
  return { from: readDate(from), to: last };
}

/** Largest takings first; active people without a shift come last. */
export function staffFigures(city: City, period: Period): StaffFigures[] {
  const worked = sumsByPerson(city, period).filter(({ shifts }) => shifts > 0);
  const idle = city.employees
    .filter(({ id, status }) => status === "active" && !worked.some(({ employeeId }) => employeeId === id))
    .map(({ id, fullName }) => ({ employeeId: id, name: fullName, ...noFigures() }));
  const perShift = ({ revenue, shifts }: PersonFigures) => (shifts ? revenue / shifts : 0);
  const byEfficiency: (Person & PersonFigures)[] = worked.toSorted((one, other) => perShift(other) - perShift(one));
  return [...worked, ...idle].map((person, place) => ({
    employee_id: person.employeeId,
    employee: person.name,
    exits: person.shifts,
    revenue: person.revenue,
    avgPerExit: Math.round(perShift(person)),
    hours: Math.round(person.minutes / 6) / 10,
    rubPerHour: takingsPerHour(person),
    rank: person.shifts ? place + 1 : null,
    effRank: byEfficiency.indexOf(person) + 1 || null,
  }));
}
