import type { GoalBonusRule, GoalMetric } from "../../contracts/goals";
import { cityRecords } from "../ground/records";

/** Whose plan or rule it is. The city's has no employee. */
export interface Aim {
  month: string;
  employeeId: string;
  metric: GoalMetric;
}

export interface Target extends Aim {
  target: number;
}

export const targetsOf = cityRecords("goals.targets", (): Target[] => []);
export const bonusRulesOf = cityRecords("goals.bonusRules", (): GoalBonusRule[] => []);

/** When each month was last awarded. The amounts themselves are the payroll's. */
export const awardTimesOf = cityRecords("goals.awardTimes", () => new Map<string, number>());

export function isSameAim(one: Aim, other: Aim): boolean {
  return one.month === other.month && one.employeeId === other.employeeId && one.metric === other.metric;
}
