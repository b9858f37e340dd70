// Managers' achievements, from the closed days of their cities.
import type { RoleAchievementsReply } from "../../contracts/game";
import type { Achievement } from "../../contracts/gamif-config";
import { sumOf } from "../../lib/domain/money";
import { planReached } from "../../lib/domain/verdicts";
import { roleOf, visibleCities } from "../ground/rights";
import type { Account, City, World } from "../ground/world";
import { workBetween } from "../summary/periods";
import type { DayWork } from "../workday/finance";
import { sortAchievements } from "./career";
import { wholeHistory } from "./days";
import { firstMentions, formerRulesOf, gamificationOf } from "./records";

/** After every date. */
const EVER = "9999";

/**
 * `until` is inclusive. The comparison is between strings, so it relies on year-first dates, and
 * EVER sorts after them.
 */
function closedDays(city: City, until: string): DayWork[] {
  return workBetween(city, wholeHistory(city)).filter(({ isClosed, date }) => isClosed && date <= until);
}

/** Several cities count together, so their money is brought to the roubles that the rules name. */
function inRoubles(days: readonly DayWork[], amountOf: (day: DayWork) => number): number {
  // Each day is divided by the scale of its own city before the sum. Rounding comes last, so the
  // fractions of single days add up: 10.6 and 10.6 give 21, not 20.
  return Math.floor(sumOf(days, (day) => amountOf(day) / day.city.seed.moneyScale));
}

/**
 * The days are judged as one sum, so a strong city can carry a weak one: 120 and 90 against plans
 * of 100 each count as 210 against 200. No figure from planReached counts as a missed plan.
 */
function meetsPlan(days: readonly DayWork[]): boolean {
  const plan = inRoubles(days, (day) => day.plan);
  const turnover = inRoubles(days, ({ ofShifts: { baseSum, addonSales } }) => baseSum + addonSales);
  return (planReached(turnover, plan) ?? 0) >= 100;
}

/** By the type of a rule. A date on which no day was closed breaks no streak. */
function figuresOf(cities: readonly City[], until: string): Record<string, number> {
  const byDate = new Map<string, DayWork[]>();
  for (const day of cities.flatMap((city) => closedDays(city, until)))
    byDate.set(day.date, [...(byDate.get(day.date) ?? []), day]);
  // The streak below needs the dates to rise. A date holds the closed days of all the given cities
  // together.
  const dates = [...byDate.keys()].sort().map((date) => byDate.get(date) ?? []);
  const best = (figureOf: (days: DayWork[]) => number) => Math.max(0, ...dates.map(figureOf));
  // Unlike plan_days, this judges each city alone. A city with no closed day on the date adds
  // nothing, so that date cannot count for all_cities_plan.
  const citiesInPlan = (days: DayWork[]) => days.filter((day) => meetsPlan([day])).length;
  // Carried from date to date by the callback of plan_streak. Met, met, missed, met gives 1, 2, 0,
  // 1, and the best is 2.
  let run = 0;
  return {
    closed_days: dates.length,
    plan_days: dates.filter(meetsPlan).length,
    plan_streak: best((days) => (run = meetsPlan(days) ? run + 1 : 0)),
    max_exits: best((days) => sumOf(days, ({ ofShifts }) => ofShifts.exits)),
    best_revenue: best((days) => inRoubles(days, ({ ofShifts }) => ofShifts.baseSum)),
    cities_plan_same_day: best(citiesInPlan),
    all_cities_plan: dates.filter((days) => citiesInPlan(days) === cities.length).length,
  };
}

export function roleAchievementsOf(world: World, account: Account): RoleAchievementsReply {
  const role = { owner: "head_admin", regional: "regional" }[String(roleOf(account))] ?? "city_lead";
  const cities = visibleCities(world, account);
  // Owners and regional managers share one set of rules and have their cities counted together.
  const scope = role === "city_lead" ? "cityLead" : "regional";
  // Who leads several cities is judged by the best of them.
  const judged = scope === "cityLead" ? cities.map((city) => [city]) : [cities];
  const measureUntil = (until: string) => {
    // Worked out once per date, outside the returned function, so that one pass over the history
    // serves all the rules measured at that date. A rule type that figuresOf does not know
    // measures as 0.
    const figures = judged.map((each) => figuresOf(each, until));
    return ({ type, value }: Achievement["rule"]) =>
      [Math.max(0, ...figures.map((each) => each[type] ?? 0)), value] as const;
  };
  const list = gamificationOf(world).roleAchievements[scope];
  const former = formerRulesOf(world)[scope];
  const { achievements, locked } = sortAchievements(list, measureUntil(EVER), former, measureUntil);
  return {
    ok: true,
    role,
    scope: account.rights.can_view_all ? [] : cities.map(({ code }) => code),
    totalCount: achievements.length + locked.length,
    unlockedCount: achievements.length,
    achievements,
    locked,
    newlyUnlocked: firstMentions(world, `${account.accountId} ${scope}`, achievements).map(({ code }) => code),
  };
}
