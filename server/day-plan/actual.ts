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
import { employeeIdOf } from "../pay/day-people";
import { hasStarted, presentPoint } from "../portal/today/shift";
import { hasEnded } from "../workday/days";
import { activeChecks, type Day, liveShifts, type Shift } from "../workday/records";
import { keyOf, keyOfRow, personOut } from "./plans";
import { activeRows, type PlannedDay, type Row } from "./records";

/**
 * The Record type asks for a label for each code, so a new status does not compile until it has
 * one.
 */
const STATUS_LABELS: Record<DayPlanStatusCode, string> = {
  not_started: "Ожидается",
  started: "Работает",
  finished: "Завершил",
  cancelled: "Отменён",
  replaced: "Заменён",
  no_show: "Не вышел",
};

const fieldsOf = (shifts: readonly Shift[]) => shifts.map(({ fields }) => fields);

/** Those of the rows whose person has none of the shifts. */
export function withoutExit(city: City, rows: readonly Row[], shifts: readonly WorkShiftFields[]): Row[] {
  const wentOut = new Set(shifts.map((fields) => keyOf(personOut(city, fields))));
  return rows.filter((row) => {
    // A row that yields no person counts as absent too, since no shift can be matched to it.
    const person = keyOfRow(city, row, shifts);
    return !person || !wentOut.has(person);
  });
}

export function shiftsOfRow(day: Day, row: Row): Shift[] {
  const shifts = liveShifts(day);
  // A row with a recorded outcome is given no shifts, even if its person has some that day.
  // Otherwise the person's key may match several shifts, and all of them are answered.
  const person = !row.outcome && keyOfRow(day.city, row, fieldsOf(shifts));
  return person ? shifts.filter(({ fields }) => keyOf(personOut(day.city, fields)) === person) : [];
}

function progressOf(day: Day, shifts: readonly Shift[]): DayPlanStatusCode {
  // The length is tested first because `every` is true of an empty list, and a person without
  // shifts would be "finished". With one shift ended and another not begun the answer is
  // "started".
  if (shifts.length && shifts.every((shift) => hasEnded(day, shift))) return "finished";
  return shifts.some((shift) => hasStarted(day, shift) || hasEnded(day, shift)) ? "started" : "not_started";
}

export function statusOf(day: Day, shifts: readonly Shift[], outcome?: Row["outcome"]): DayPlanStatus {
  // An outcome that somebody recorded outranks what the shifts say.
  const code = outcome ?? progressOf(day, shifts);
  return { code, label: STATUS_LABELS[code] };
}

/**
 * No shift gives "none", one gives "linked", more give "aggregate". Revenue is turned into minor
 * units here, so shifts of 9900 and 100 make 1000000.
 */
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
  // Points are listed only for a single shift; with two or more there is no one route to show, and
  // the list stays empty. `workShiftId` still names the first of several.
  const [shift, another] = shifts;
  const shiftPoints =
    shift && !another
      ? [presentPoint(day, shift), ...[shift.fields, ...shift.fields.route_points].map((stop) => stop.location_name)]
      : [];
  return { started, workShiftId: shift?.id ?? null, workShiftIds, shiftPoints, ...takingsOf(day, shifts) };
}

export function unplannedExits({ city, plan, day }: PlannedDay): DayPlanUnplannedExit[] {
  const exits = liveShifts(day);
  const planned = new Set(activeRows(plan).map((row) => keyOfRow(city, row, fieldsOf(exits))));
  const people = new Map<string, [Shift, ...Shift[]]>();
  for (const shift of exits) {
    const person = keyOf(personOut(city, shift.fields));
    // Somebody without a key cannot be compared with the plan, so that shift always counts as
    // unplanned. It is grouped under its own id below, which keeps two unknown people from merging
    // into one.
    if (person && planned.has(person)) continue;
    const earlier = people.get(person || shift.id);
    if (earlier) earlier.push(shift);
    else people.set(person || shift.id, [shift]);
  }
  // One entry per person: the id, name, times and place come from the first shift, while status
  // and takings cover all of them.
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
