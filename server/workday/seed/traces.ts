// What an analysis of the history has to find: routes, forgotten times, a point that fell and one that is new, and checks
// that nobody's exit explains. No takings and no pay change by it.
import { mondayOf } from "../../../lib/domain/calendar";
import { WEEK_MS } from "../../../lib/durations";
import type { City } from "../../ground/world";
import { daysBack } from "../../seed/history";
import { type Day, nextId, type Shift } from "../records";
import { at, type ShiftScript } from "./scripts";

/** In the default city, of this month. */
export const NEW_POINT = "Смотровая площадка";
const FALLEN_POINT = "Вокзальная";
const POINT_THAT_GAINED = "Причал";
const POINT_THAT_MOVED = "Аллея мастеров";
/** What the fallen point still brings on a day, at most. */
const LEFT_TAKINGS = 4500;

const ORPHANS = { city: 1, daysBack: 4, amounts: [650, 900], times: ["17:05", "17:40"] };
/** The last days are told by others' seeds. */
const UNTOUCHED_DAYS = 7;

/** In the default city, by the place in the team. */
const RISING_PERSON = 7;
const RISING_WEEKS = 3;

/**
 * Somebody does better every week: of the shifts of the own level, first the weakest is theirs, then a middling one, and
 * this week the best. A day brings and pays the same, whoever of a level had which shift.
 */
export function letOneRise(city: City, date: string, scripts: readonly ShiftScript[]): void {
  const { index, team, today } = city.seed;
  const weeksBack = (Date.parse(mondayOf(today)) - Date.parse(mondayOf(date))) / WEEK_MS;
  const person = team[RISING_PERSON];
  if (index !== 0 || !person || weeksBack >= RISING_WEEKS) return;
  const alike = scripts
    .filter(({ employee }) => employee.level === person.level)
    .sort((one, other) => other.takings - one.takings);
  const own = alike.find(({ employee }) => employee === person);
  const better = alike[Math.round(((alike.length - 1) * weeksBack) / (RISING_WEEKS - 1))];
  if (!better || (!own && daysBack(city, date) % 2 === 0)) return;
  if (own) own.employee = better.employee;
  better.employee = person;
}

function sendOnRoute(city: City, { fields }: Shift): void {
  const next = city.seed.points.find((point) => point !== fields.location_name);
  const halfWay = Math.round((at(fields.start_time) + at(fields.end_time)) / 2 / 60);
  if (next) fields.route_points = [{ location_name: next, starts_at: `${halfWay}:00` }];
}

function movePoints({ shifts }: Day): void {
  for (const { fields } of shifts) {
    if (fields.location_name === POINT_THAT_MOVED) fields.location_name = NEW_POINT;
    if (fields.location_name === FALLEN_POINT && fields.revenue > LEFT_TAKINGS)
      fields.location_name = POINT_THAT_GAINED;
  }
}

export function leaveTraces(day: Day): void {
  const { city, date, shifts } = day;
  const back = daysBack(city, date);
  if (city.seed.index === 0 && date.startsWith(city.seed.today.slice(0, 7))) movePoints(day);
  if (city.seed.index === ORPHANS.city && back === ORPHANS.daysBack) {
    const isOut = (id: string) => shifts.some(({ fields }) => fields.employee_id === id);
    const person = city.seed.team.find(({ id, status }) => status === "active" && !isOut(id));
    for (const [place, amount] of ORPHANS.amounts.entries()) {
      const sender = { employeeId: person?.id ?? "", employeeName: person?.fullName ?? "" };
      const time = ORPHANS.times[place] ?? "";
      day.checks.push({ id: nextId(day), shiftId: "", ...sender, amount, time, source: "telegram" });
    }
  }
  if (back <= UNTOUCHED_DAYS) return;
  const [first, second] = shifts;
  if (first && back % 5 === 3) sendOnRoute(city, first);
  if (second && back % 9 === 4) second.fields.end_time = "";
}
