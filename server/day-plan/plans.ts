// Finding a plan.
import type { WorkShiftFields } from "../../contracts/workday-api";
import { addDaysIso } from "../../lib/domain/dates";
import { readDate } from "../ground/fields";
import { cityRecords } from "../ground/records";
import { type City, cardOfPerson } from "../ground/world";
import { personNamed } from "../pay/day-people";
import type { Person } from "../pay/payout";
import { businessDate, peekDay } from "../workday/days";
import type { Day } from "../workday/records";
import { activeRows, isFirstDay, nameOfRow, type Plan, type PlannedDay, type Row } from "./records";
import { seedPlan } from "./seed";
import { upToDate } from "./sources";

const plansOf = cityRecords(() => new Map<string, Plan>());

export function planOf(city: City, date: string): Plan {
  const plan = plansOf(city).get(date) ?? seedPlan(city, date);
  plansOf(city).set(date, plan);
  return plan;
}

/** Those that have been asked for. */
export function knownPlans(city: City): Plan[] {
  return [...plansOf(city).values()];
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

/** Who is to go out, with the cards that newcomers have got since the plan was last opened. */
export function plannedRows(city: City, date: string): Row[] {
  const plan = planOf(city, date);
  return activeRows(upToDate(plan)).filter(({ id }) => plan.rows.some((row) => row.id === id));
}

/** What a shift that a first check opens takes from the person's row, so that their plan does not change with it. */
export function plannedShiftFields({ city, date }: Day, employeeId: string): Partial<WorkShiftFields> {
  const row = plannedRows(city, date).find((each) => plannedPerson(city, each).employeeId === employeeId);
  const plan = Math.round((row?.targetMinor ?? 0) / 100);
  const mentor = row && isFirstDay(row) && cardOfPerson(city, row.mentorId);
  return {
    ...(plan > 0 && { plan }),
    ...(row?.locationName && { location_name: row.locationName }),
    // Their share for teaching is paid only on a shift of this level, whatever the newcomer's card says.
    ...(mentor && { level_code: "P", trainee_employee_id: mentor.id, trainee_name: mentor.fullName }),
  };
}
