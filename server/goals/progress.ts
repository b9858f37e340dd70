// A month's plans against its closed days, and what the rules give for them.
import type { EarnedBonuses, GoalBonusRule, GoalMetric, GoalPair, GoalsOfMonth } from "../../contracts/goals";
import { payrollRange } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import { staffFigures } from "../team/figures";
import { bonusRulesOf, isSameAim, targetsOf } from "./records";

/**
 * The city's pair is checked against its own target, kept under an empty employee id, and not
 * against the sum of the employees' targets.
 */
export function goalsOfMonth(city: City, month: string): GoalsOfMonth {
  function progress(employeeId: string, metric: GoalMetric, actual: number) {
    // A plan that was never set reads as 0, which gives 0 % and no hit, whatever was earned. With
    // a target of 200, 199 gives 99 % and no hit.
    const target = targetsOf(city).find((known) => isSameAim(known, { month, employeeId, metric }))?.target ?? 0;
    // Rounded down, so that 100 % is never shown of a plan that is not reached.
    return { actual, target, pct: target && Math.floor((actual * 100) / target), hit: target > 0 && actual >= target };
  }
  function pair(employeeId: string, takings: number, shifts: number): GoalPair {
    return { sbor: progress(employeeId, "sbor", takings), exits: progress(employeeId, "exits", shifts) };
  }
  const people = staffFigures(city, payrollRange(month, "month"));
  // Summed before people without an id are filtered out below, so their takings and shifts still
  // count for the city.
  const [takings, shifts] = [sumOf(people, ({ revenue }) => revenue), sumOf(people, ({ exits }) => exits)];
  return {
    city: pair("", takings, shifts),
    employees: people
      .filter(({ employee_id }) => employee_id)
      .map(({ employee_id: id, employee, revenue, exits }) => ({
        employeeId: id,
        name: employee,
        ...pair(id, revenue, exits),
      })),
  };
}

export function rulesOfMonth(city: City, month: string): GoalBonusRule[] {
  // A rule without a month holds in every month.
  return bonusRulesOf(city).filter((rule) => !rule.month || rule.month === month);
}

export function earnedBonuses(city: City, month: string): EarnedBonuses {
  const goals = goalsOfMonth(city, month);
  function bonusOf(employeeId: string, own: GoalPair): number {
    // The empty id picks the city's rules, so one function serves both the city and an employee.
    const met = rulesOfMonth(city, month).filter(
      (rule) => rule.enabled && rule.employeeId === employeeId && own[rule.metric].hit,
    );
    // A percentage is kept as a fraction and is taken of the takings, even where the plan that was
    // met is for shifts: 0.05 of 120000 gives 6000.
    return sumOf(met, ({ rewardKind, reward }) =>
      rewardKind === "fixed" ? reward : Math.round(reward * own.sbor.actual),
    );
  }
  // People who earned nothing are left out here, so that no empty awards are written from this
  // list.
  const employees = goals.employees
    .map((own) => ({ employeeId: own.employeeId, name: own.name, bonus: bonusOf(own.employeeId, own) }))
    .filter(({ bonus }) => bonus > 0);
  const cityBonus = bonusOf("", goals.city);
  return { employees, cityBonus, total: cityBonus + sumOf(employees, ({ bonus }) => bonus) };
}
