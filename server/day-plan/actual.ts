// What became of the plan: it is read from the day's shifts, by employee, and never stored.
import type {
  DayPlanMatch,
  DayPlanRosterRow,
  DayPlanStatus,
  DayPlanStatusCode,
  DayPlanUnplannedExit,
} from "../../contracts/day-plan";
import type { WorkShiftFields } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import { personNamed } from "../pay/day-people";
import { hasStarted } from "../portal/today/shift";
import { hasEnded } from "../workday/days";
import { activeChecks, type Day, liveShifts, type Shift } from "../workday/records";
import { activeRows, type PlannedDay, type Row } from "./records";

const STATUS_LABELS: Record<DayPlanStatusCode, string> = {
  not_started: "Ожидается",
  started: "Работает",
  finished: "Завершил",
  cancelled: "Отменён",
  replaced: "Заменён",
  no_show: "Не вышел",
};

/** As the pay sees it: a name that was typed and never bound belongs to the one card of that name. */
export function employeeIdOf(city: City, { employee_id, employee_name }: WorkShiftFields): string {
  return personNamed(city, employee_id, employee_name).employeeId;
}

export function shiftsOfRow(day: Day, row: Row): Shift[] {
  if (row.outcome || !row.employeeId) return [];
  return liveShifts(day).filter(({ fields }) => employeeIdOf(day.city, fields) === row.employeeId);
}

function progressOf(day: Day, shifts: readonly Shift[]): DayPlanStatusCode {
  if (shifts.length && shifts.every((shift) => hasEnded(day, shift))) return "finished";
  return shifts.some((shift) => hasStarted(day, shift) || hasEnded(day, shift)) ? "started" : "not_started";
}

export function statusOf(day: Day, shifts: readonly Shift[], outcome?: Row["outcome"]): DayPlanStatus {
  const code = outcome ?? progressOf(day, shifts);
  return { code, label: STATUS_LABELS[code] };
}

function takingsOf(day: Day, shifts: readonly Shift[]) {
  const several: DayPlanMatch = shifts.length > 1 ? "aggregate" : "linked";
  return {
    matchStatus: shifts.length ? several : ("none" as const),
    revenueMinor: sumOf(shifts, ({ fields }) => fields.revenue) * 100,
    checksCount: sumOf(shifts, (shift) => activeChecks(day, shift).length),
  };
}

export function actualOf(day: Day, shifts: readonly Shift[]): DayPlanRosterRow["actual"] {
  const workShiftIds = shifts.map(({ id }) => id);
  const started = progressOf(day, shifts) !== "not_started";
  return { started, workShiftId: workShiftIds[0] ?? null, workShiftIds, ...takingsOf(day, shifts) };
}

export function unplannedExits({ city, plan, day }: PlannedDay): DayPlanUnplannedExit[] {
  const planned = new Set(activeRows(plan).map(({ employeeId }) => employeeId));
  const people = new Map<string, [Shift, ...Shift[]]>();
  for (const shift of liveShifts(day)) {
    const employeeId = employeeIdOf(city, shift.fields);
    if (employeeId && planned.has(employeeId)) continue;
    const earlier = people.get(employeeId || shift.id);
    if (earlier) earlier.push(shift);
    else people.set(employeeId || shift.id, [shift]);
  }
  return [...people.values()].map((shifts) => {
    const [{ id, fields }] = shifts;
    return {
      id,
      employeeId: employeeIdOf(city, fields),
      name: fields.employee_name,
      levelCode: fields.level_code,
      automaticStatus: statusOf(day, shifts),
      ...takingsOf(day, shifts),
      startTime: fields.start_time,
      endTime: fields.end_time,
      locationName: fields.location_name,
      note: "",
    };
  });
}
