// What an analysis of the history has to find: routes, forgotten times, a point that fell and one that is new, and checks
// that nobody's exit explains. No takings and no pay change by it.
import type { City } from "../../ground/world";
import { daysBack } from "../../seed/history";
import { type Day, nextId, type Shift } from "../records";
import { at } from "./scripts";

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
