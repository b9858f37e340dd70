// A leader is rated by the city's figures of the period, whoever led it then.
import type { RetentionCohort } from "../../contracts/rating";
import type { Period } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import type { City } from "../ground/world";
import { workBetween } from "../summary/periods";
import { businessDate } from "../workday/days";
import { financeOf } from "../workday/finance";
import { planScore } from "./photographer";
import { type Measure, meanOf } from "./score";

/**
 * The groups overlap: someone hired 100 days ago is counted in all three, so early leavers among
 * long-standing hires weigh more than once.
 */
const COHORT_DAYS = [30, 60, 90];

/**
 * An empty whole gives null, meaning no data, rather than a score of 0.
 */
const shareOf = (part: number, whole: number) => (whole > 0 ? (part * 100) / whole : null);

/** A card keeps no date of dismissal, so it is today's status that counts. */
function retention(city: City, date: string): Measure {
  const cohorts: Record<string, RetentionCohort> = {};
  for (const days of COHORT_DAYS) {
    const hired = city.employees.filter(({ hiredAt }) => hiredAt && hiredAt <= addDaysIso(date, -days));
    const retained = hired.filter(({ status }) => status !== "fired").length;
    const score = shareOf(retained, hired.length);
    // A group without hires is left out of the mean. With 8 of 10 kept after 30 days, 2 of 4 after
    // 60 and nobody hired 90 days ago, the score is the mean of 80 and 50, which is 65.
    if (score !== null) cohorts[days] = { mature: hired.length, retained, score: Math.round(score) };
  }
  return { score: meanOf(Object.values(cohorts).map(({ score }) => score)), details: { cohorts } };
}

/** The running day counts only once it is closed. */
export function leaderMeasures(city: City, period: Period, teamScores: readonly number[]) {
  const today = businessDate(city);
  const days = workBetween(city, period)
    .filter(({ date, isClosed }) => isClosed || date < today)
    .map((work) => ({ isClosed: work.isClosed, plan: work.plan, money: financeOf(work) }));
  // Coverage is worked days out of all, discipline is closed days out of worked ones. With 30
  // days, 24 worked and 18 of those closed, they are 80 and 75. A closed day on which nobody
  // worked counts towards neither numerator.
  const worked = days.filter(({ money }) => money.exits > 0);
  const closed = worked.filter(({ isClosed }) => isClosed);
  const measures = {
    plan: {
      score: planScore(closed.map(({ plan, money }) => ({ plan, revenue: money.sum }))),
      details: { closedDays: closed.length },
    },
    coverage: { score: shareOf(worked.length, days.length) },
    team: { score: meanOf(teamScores) },
    retention: retention(city, period.to),
    discipline: { score: shareOf(closed.length, worked.length) },
  } satisfies Record<string, Measure>;
  return { measures, closedDays: closed.length };
}
