// What a city's month comes to, for the league, the insights and the region alike.
import type { CheckConsistency, TimeCoverage } from "../../contracts/analysis";
import { sumCoverage } from "../../lib/domain/analysis";
import { payrollRange } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import { type WorkedDay, workedDays } from "./shifts";

/**
 * Exits and revenue add up over shifts, whereas people and points count distinct keys, so months
 * cannot be summed to get the latter two.
 */
export interface CityMonth {
  exits: number;
  revenue: number;
  people: number;
  points: number;
  coverage: TimeCoverage;
  /** The amounts of the month's checks. */
  checks: number[];
  consistency: CheckConsistency;
}

/**
 * The key "-" is left out, so keys "a", "-", "a" count as 1.
 */
function distinct(keys: readonly string[]): number {
  return new Set(keys.filter((key) => key !== "-")).size;
}

/**
 * A day with several orphans gives its date once, but each of their amounts goes into the count
 * and the total. Without orphans there is no query at all, not one with an empty list of dates.
 */
function consistencyOf({ code: city }: City, days: readonly WorkedDay[]): CheckConsistency {
  const found = days.filter(({ orphans }) => orphans.length > 0);
  const orphans = found.flatMap((day) => day.orphans);
  const dates = found.map(({ date }) => date);
  return {
    orphanCount: orphans.length,
    orphanTotal: sumOf(orphans, (amount) => amount),
    checksQueries: dates.length ? [{ endpoint: "/api/checks", city, dates }] : [],
  };
}

export function cityMonth(city: City, month: string): CityMonth {
  // Exits are counted on whole shifts and points on point shifts: a route divides one shift among
  // several points, so counting exits there would repeat it.
  const days = workedDays(city, payrollRange(month, "month"));
  const shifts = days.flatMap((day) => day.shifts);
  return {
    exits: shifts.length,
    revenue: sumOf(shifts, ({ revenue }) => revenue),
    people: distinct(shifts.map(({ employeeKey }) => employeeKey)),
    points: distinct(days.flatMap((day) => day.pointShifts.map(({ pointKey }) => pointKey))),
    coverage: sumCoverage(shifts),
    checks: days.flatMap((day) => day.checks),
    consistency: consistencyOf(city, days),
  };
}
