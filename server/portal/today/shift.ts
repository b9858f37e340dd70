// Where a photographer and their trainees stand at this moment.
import type { PortalHomeShift, PortalMenteeItem } from "../../../contracts/portal-today";
import type { WorkShiftFields } from "../../../contracts/workday-api";
import { dayWithWeekday } from "../../../lib/domain/calendar";
import { levelOfCode } from "../../../lib/domain/levels";
import { sumOf } from "../../../lib/domain/money";
import { MINUTE_MS } from "../../../lib/durations";
import { type City, type Employee, timestamp } from "../../ground/world";
import { personNamed } from "../../pay/day-people";
import { businessDate, hasEnded, momentOn, peekDay } from "../../workday/days";
import { activeChecks, type Day, liveShifts, type Shift } from "../../workday/records";
import { checksGivenAway } from "../../workday/shifts-of";
import { asPhotographer, momentOfCheck, ownLiveChecks, ownShifts, presentShift } from "../own-day";
import { powerbanksOf } from "./records";

export function presentDay(city: City): Day {
  return peekDay(city, businessDate(city));
}

function minutesSince(day: Day, time: string): number {
  return Math.floor((day.city.world.now() - momentOn(day.city, day.date, time)) / MINUTE_MS);
}

function hasCome(day: Day, time: string): boolean {
  return Boolean(time) && minutesSince(day, time) >= 0;
}

export function hasStarted(day: Day, { fields }: Shift): boolean {
  return fields.revenue > 0 || hasCome(day, fields.start_time);
}

export function presentPoint(day: Day, { fields }: Shift): string {
  const moved = fields.route_points.findLast(({ starts_at }) => hasCome(day, starts_at));
  return (moved ?? fields).location_name;
}

/** Between two shifts nobody is through with the day. */
function stateOf(day: Day, shifts: readonly Shift[], shift: Shift | undefined): string {
  if (day.closedWith) return "closed";
  if (!shift) return "none";
  if (shifts.every((each) => hasEnded(day, each))) return "completed";
  return hasStarted(day, shift) ? "active" : "scheduled";
}

/** The manager may have put another camera on the shift than the one on the card. */
export function gearOf(day: Day, employee: Employee) {
  const camera = presentShift(day, ownShifts(day, employee))?.fields.camera ?? employee.camera;
  return { camera, powerbank: powerbanksOf(day.city.world).has(employee.id) };
}

export function homeShift(day: Day, employee: Employee): PortalHomeShift {
  const shifts = ownShifts(day, employee);
  const shift = presentShift(day, shifts);
  const givenAway = checksGivenAway(day, asPhotographer(employee));
  return {
    exists: Boolean(shift),
    state: stateOf(day, shifts, shift),
    location: shift ? presentPoint(day, shift) : "",
    date: dayWithWeekday(day.date),
    startTime: shift?.fields.start_time ?? "",
    endTime: shift?.fields.end_time ?? "",
    level: shift ? levelOfCode(shift.fields.level_code) : "",
    checksCount: shift && ownLiveChecks(day, employee).length,
    givenAway: {
      amount: sumOf(givenAway, ({ check }) => check.amount),
      to: [...new Set(givenAway.map(({ to }) => to))].join(", "),
    },
    plan: sumOf(shifts, ({ fields }) => fields.plan),
    revenue: sumOf(shifts, ({ fields }) => fields.revenue),
    gear: gearOf(day, employee),
  };
}

function menteeItem(day: Day, shift: Shift): PortalMenteeItem {
  const { employee_name, revenue, start_time } = shift.fields;
  const checks = activeChecks(day, shift);
  // A check that waited on a device arrives out of turn.
  const last = checks.toSorted((one, other) => momentOfCheck(day, one) - momentOfCheck(day, other)).at(-1);
  const quietSince = last?.time ?? start_time;
  return {
    name: employee_name,
    location: presentPoint(day, shift),
    revenue,
    checksCount: checks.length,
    lastCheckAt: last ? timestamp(momentOfCheck(day, last)) : "",
    lastCheckLocal: last?.time ?? "",
    ended: hasEnded(day, shift),
    sinceMin: quietSince ? Math.max(0, minutesSince(day, quietSince)) : 0,
  };
}

export function menteesOf(day: Day, trainer: Employee): PortalMenteeItem[] {
  const isTheirs = ({ level_code, trainee_employee_id, trainee_name }: WorkShiftFields) =>
    level_code === "P" && personNamed(day.city, trainee_employee_id, trainee_name).employeeId === trainer.id;
  return liveShifts(day)
    .filter(({ fields }) => isTheirs(fields))
    .map((shift) => menteeItem(day, shift));
}
