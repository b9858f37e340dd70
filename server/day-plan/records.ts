// Who is to go out on a date. The city's target is not here: it is the workday's own `plan`.
import type { DayPlanOutcome, DayPlanRiskLevel, DayPlanRoleKind } from "../../contracts/day-plan";
import { cityRecords } from "../ground/records";
import { type City, cardOfPerson } from "../ground/world";
import type { Day } from "../workday/records";

/** An id is empty where there is none. The name counts only until an employee's card is named. */
export interface PlannedPerson {
  employeeId: string;
  candidateId: string;
  interviewAttemptId: string;
  name: string;
}

export interface Outing {
  start: string;
  end: string;
  locationName: string;
}

export interface Row extends PlannedPerson, Outing {
  id: string;
  revision: number;
  roleKind: DayPlanRoleKind;
  targetMinor: number;
  /** Why the person will not go out. Whether they did go out is never stored: the shifts say it. */
  outcome?: Exclude<DayPlanOutcome, "started" | "finished">;
  replacementReason?: string;
  mentorId: string;
  note: string;
  riskLevel: DayPlanRiskLevel;
  riskReason: string;
  /** What its source last said, by which a manual correction is told from an untouched field. */
  source?: Outing & { kind: "schedule" | "hiring"; isWithdrawn?: true };
  /** Stands until somebody edits the row. */
  review?: { label: string; targetDate: string };
}

export interface Plan {
  city: City;
  date: string;
  revision: number;
  summaryNote: string;
  rows: Row[];
  /** The part of the city's target that falls to the people on their first day. */
  firstDay?: { count: number; amountMinor: number };
  /** Without a hash once the approved content has been changed. */
  approval?: { contentSha256?: string; byUid: number; at: number };
  published?: { revision: number; at: number };
  /** People whom somebody took out, by `personKeys`: no source brings them back. */
  removed: Set<string>;
  lastSerial: number;
}

/** A plan beside its business day, which holds the target and the shifts. */
export interface PlannedDay {
  city: City;
  plan: Plan;
  day: Day;
}

/** By date. `planOf` makes those that nobody has asked for yet. */
export const plansOf = cityRecords("day-plan.plans", () => new Map<string, Plan>());

export function knownPlans(city: City): Plan[] {
  return [...plansOf(city).values()];
}

export function emptyPlan(city: City, date: string): Plan {
  return { city, date, revision: 0, summaryNote: "", rows: [], removed: new Set(), lastSerial: 0 };
}

export function addRow(plan: Plan, fields: Partial<Omit<Row, "id" | "revision">>): Row {
  plan.lastSerial += 1;
  const row: Row = {
    id: `p${plan.city.id}-${plan.date}-${plan.lastSerial}`,
    revision: 1,
    employeeId: "",
    candidateId: "",
    interviewAttemptId: "",
    name: "",
    roleKind: "employee",
    start: "",
    end: "",
    locationName: "",
    targetMinor: 0,
    mentorId: "",
    note: "",
    riskLevel: "none",
    riskReason: "",
    ...fields,
  };
  plan.rows.push(row);
  return row;
}

export function activeRows(plan: Plan): Row[] {
  return plan.rows.filter(({ outcome }) => !outcome);
}

export function isFirstDay({ roleKind, candidateId }: Row): boolean {
  return roleKind === "pd" || candidateId !== "";
}

/** One for each id that names the person; none for a row that is only a name. */
export function personKeys({ employeeId, candidateId, interviewAttemptId }: Partial<PlannedPerson>): string[] {
  const ids = Object.entries({ employee: employeeId, candidate: candidateId, attempt: interviewAttemptId });
  return ids.flatMap(([kind, id]) => (id ? `${kind}:${id}` : []));
}

export function cardOf(city: City, employeeId: string) {
  return city.employees.find(({ id }) => id === employeeId);
}

export function nameOfRow(city: City, row: Row): string {
  return cardOfPerson(city, row.employeeId)?.fullName ?? row.name;
}

export function cityTargetMinor(day: Day): number {
  return day.managedPlanMinor ?? day.plan * 100;
}
