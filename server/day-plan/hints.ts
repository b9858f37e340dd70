// What people and the city have taken on the closed days before a plan's date.
import type { DayPlan, DayPlanHint } from "../../contracts/day-plan";
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import type { PersonDay } from "../pay/day-people";
import { personDays } from "../pay/people";
import { businessDate } from "../workday/days";

const DAYS_LOOKED_BACK = 30;

/** In whole units, since a hint is taken over as a plan. */
function averageMinor(exits: readonly PersonDay[], count: number): number {
  // Rounding comes before the multiplication, so the result ends in whole units: 2501 over 2 exits
  // is 1250.5, then 1251, then 125100. `count` must not be zero, which both callers rule out
  // first.
  return Math.round(sumOf(exits, ({ revenue }) => revenue) / count) * 100;
}

export function hintsBefore(city: City, date: string) {
  const today = businessDate(city);
  // ISO dates compare correctly as strings. A plan for a later day looks back from today, today
  // included, and any other from the day before it. With `to` at 2026-07-15, the 30 days start at
  // 2026-06-16.
  const to = date > today ? today : addDaysIso(date, -1);
  const exits = personDays(city, { from: addDaysIso(to, 1 - DAYS_LOOKED_BACK), to }).filter(({ shifts }) => shifts > 0);
  const dates = [...new Set(exits.map((exit) => exit.date))];
  const ofCity: DayPlan["historicalCityHint"] = {
    available: dates.length > 0,
    averageMinor: dates.length && averageMinor(exits, dates.length),
    days: dates.length,
    fromDate: dates[0] ?? "",
    toDate: dates.at(-1) ?? "",
  };

  function ofPerson(employeeId: string): DayPlanHint {
    // Without this check an empty id would gather the exits of everybody who has none.
    const own = employeeId ? exits.filter((exit) => exit.employeeId === employeeId) : [];
    return { averageMinor: own.length ? averageMinor(own, own.length) : null, exits: own.length };
  }
  return { ofCity, ofPerson };
}
