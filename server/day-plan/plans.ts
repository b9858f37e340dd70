// Finding a plan.
import { addDaysIso } from "../../lib/domain/dates";
import { readDate } from "../ground/fields";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { businessDate, peekDay } from "../workday/days";
import type { Plan, PlannedDay } from "./records";
import { seedPlan } from "./seed";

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
