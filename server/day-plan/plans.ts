// Finding a plan.
import type { WorkShiftFields } from "../../contracts/workday-api";
import { isCalled } from "../../lib/domain/checks";
import { addDaysIso } from "../../lib/domain/dates";
import { usualShiftPlan } from "../../lib/domain/usual-money";
import { readDate } from "../ground/fields";
import { type City, cardOfPerson } from "../ground/world";
import { employeeIdOf, personKey, personNamed } from "../pay/day-people";
import type { Person } from "../pay/payout";
import { businessDate, peekDay } from "../workday/days";
import { type Day, liveShifts } from "../workday/records";
import { shiftsOf } from "../workday/shifts-of";
import { isSession } from "../workday/takings";
import { activeRows, isFirstDay, nameOfRow, type Plan, type PlannedDay, plansOf, type Row } from "./records";
import { seedPlan } from "./seed";
import { upToDate } from "./sources";
import { mentorsOf } from "./summary";

export function planOf(city: City, date: string): Plan {
  const plan = plansOf(city).get(date) ?? seedPlan(city, date);
  plansOf(city).set(date, plan);
  return plan;
}

/** For reading only, as `peekDay` is. */
export function peekPlannedDay(city: City, date: string): PlannedDay {
  return { city, plan: planOf(city, date), day: peekDay(city, date) };
}

/** "today" and "tomorrow" are the city's own, and its day turns in the morning. */
export function readPlanDate(city: City, value: unknown = "today"): string {
  if (value === "today") return businessDate(city);
  return value === "tomorrow" ? addDaysIso(businessDate(city), 1) : readDate(value);
}

/** Whom a row means, as the pay sees it: a newcomer is planned by name, and may have got their card since. */
export function plannedPerson(city: City, row: Row): Person {
  return personNamed(city, row.employeeId, nameOfRow(city, row));
}

/** By card or, for whoever has none yet, by name; empty where nobody is named. */
export const keyOf = (person: Person) => (person.employeeId || person.name ? personKey(person) : "");
export const personOut = (city: City, { employee_id, employee_name }: WorkShiftFields) =>
  personNamed(city, employee_id, employee_name);

/** A newcomer is often planned by their first name alone: then they are the only one of that name who has gone out without a card. */
export function keyOfRow(city: City, row: Row, shifts: readonly WorkShiftFields[]): string {
  const person = plannedPerson(city, row);
  const people = shifts.map((fields) => personOut(city, fields));
  const key = keyOf(person);
  if (!key || person.employeeId || people.some((out) => keyOf(out) === key)) return key;
  const called = people.filter(({ employeeId, name }) => !employeeId && isCalled(name, person.name));
  const [found, another] = new Set(called.map(keyOf));
  return found && !another ? found : key;
}

/** Who is to go out, with the cards that newcomers have got since the plan was last opened. */
export function plannedRows(city: City, date: string): Row[] {
  const plan = planOf(city, date);
  return activeRows(upToDate(plan)).filter(({ id }) => plan.rows.some((row) => row.id === id));
}

/**
 * Who teaches the newcomer of that row and is paid for it; empty once they do not come. Whoever is out without being in the
 * plan any more has come all the same.
 */
export function teacherOf({ city, plan, day }: PlannedDay, { mentorId }: Row): string {
  const isExpected = mentorsOf(plan).some(({ employeeId }) => employeeId === mentorId);
  const comes = isExpected || liveShifts(day).some(({ fields }) => employeeIdOf(city, fields) === mentorId);
  return comes ? mentorId : "";
}

function plannedRow(day: Day, fields: WorkShiftFields): Row | undefined {
  const { city, date } = day;
  const key = keyOf(personOut(city, fields));
  const out = [...liveShifts(day).map((shift) => shift.fields), fields];
  return key ? plannedRows(city, date).find((row) => keyOfRow(city, row, out) === key) : undefined;
}

/** What a newcomer's shift takes from their row: the share for teaching is paid by it. */
export function plannedTeaching(day: Day, fields: WorkShiftFields): Partial<WorkShiftFields> {
  const { city, date } = day;
  const row = plannedRow(day, fields);
  if (!row || !isFirstDay(row) || !cardOfPerson(city, row.mentorId)) return {};
  const teacher = cardOfPerson(city, teacherOf({ city, plan: planOf(city, date), day }, row));
  return {
    // It is paid only on a shift of this level, whatever the newcomer's card says.
    level_code: "P",
    ...(teacher && { trainee_employee_id: teacher.id, trainee_name: teacher.fullName }),
  };
}

/**
 * A person's point and plan of the day. It is one plan for the whole day, so a second shift, or a session, has the usual one.
 * `others` are the day's shifts without this one.
 */
export function plannedPlace(
  day: Day,
  fields: WorkShiftFields,
  others = liveShifts(day),
): Partial<Pick<WorkShiftFields, "plan" | "location_name">> {
  const person = { employeeId: fields.employee_id, fullName: fields.employee_name };
  const isCounted = shiftsOf(day, person, others).some((shift) => !isSession(shift));
  if (isCounted || isSession({ fields })) return { plan: usualShiftPlan(day.city.currencyCode) };
  const row = plannedRow(day, fields);
  const plan = Math.round((row?.targetMinor ?? 0) / 100);
  return { ...(plan > 0 && { plan }), ...(row?.locationName && { location_name: row.locationName }) };
}

/** What a shift that a first check opens takes from the person's row, so that their plan does not change with it. */
export function plannedShiftFields(day: Day, fields: WorkShiftFields): Partial<WorkShiftFields> {
  return { ...plannedPlace(day, fields), ...plannedTeaching(day, fields) };
}
