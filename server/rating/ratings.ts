// The one rating: the board, the dialog, the workday, the cabinet, the simulator and the snapshots all read it here.
import type { EmployeeRatingV2, RatingFormula } from "../../contracts/rating";
import type { Period } from "../../lib/domain/calendar";
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { leaderOf } from "../cities/leaders";
import { galleriesOf } from "../galleries/store";
import type { City } from "../ground/world";
import type { PersonDay } from "../pay/day-people";
import { totalOf } from "../pay/payout";
import { totalsByPerson } from "../pay/people";
import { isWithin } from "../summary/periods";
import { takingsPerHour } from "../team/figures";
import { businessDate } from "../workday/days";
import { battleMeasures } from "./battle";
import { activeFormula } from "./formula";
import { leaderMeasures } from "./leader";
import { isPlanned, photographerMeasures, shiftsWhere } from "./photographer";
import { judge, meanOf } from "./score";

export interface Rating extends EmployeeRatingV2 {
  name: string;
  score: number;
}

interface Ratings {
  formula: RatingFormula;
  /** Best first. The city's cards that have a closed shift. */
  rows: Rating[];
  leader?: Rating;
}

/**
 * A null score marks the lack of data, which judge counts as 50, so somebody who never duelled is
 * neither helped nor harmed.
 */
const NO_DUELS = { score: null };

/**
 * A gallery belongs to the period by its date in the city's time zone. The mean is taken over
 * photos, not galleries, and unrated photos are left out instead of counting as 0.
 */
function photoStars(city: City, id: string, period: Period): number | null {
  const own = galleriesOf(city).filter(
    ({ employeeId, createdAt }) =>
      employeeId === id && isWithin(period, cityOperationalDateIso(city.timezone, new Date(createdAt))),
  );
  return meanOf(own.flatMap(({ photos }) => photos.flatMap(({ rating }) => rating || [])));
}

function hasEnoughPlans(days: readonly PersonDay[], { minimums }: RatingFormula): boolean {
  // Multiplied out to avoid dividing by the number of shifts. With a minimum of 20%, 2 planned
  // shifts out of 10 give 200 against 200 and are just enough.
  return shiftsWhere(days, isPlanned) * 100 >= minimums.planCoveragePct * sumOf(days, ({ shifts }) => shifts);
}

function ratePhotographers(city: City, period: Period, formula: RatingFormula): Rating[] {
  const { publicShifts, reliableShifts } = formula.minimums;
  const worked = totalsByPerson(city, period).filter(({ shifts }) => shifts > 0);
  // The norm is taken from everyone who worked, before those without a card in this city are
  // filtered out, because their shifts are part of the city's takings too.
  const norm = { perHour: takingsPerHour(totalOf(worked)), workdays: meanOf(worked.map(({ exits }) => exits)) ?? 1 };
  const battles = battleMeasures(city, "photo", period.to, formula.eloHalfLifeDays);
  const rows = worked
    .filter(({ employeeId }) => city.employees.some(({ id }) => id === employeeId))
    .map(({ employeeId, name, shifts: exits, days: allDays }): Rating => {
      const days = allDays.filter(({ shifts }) => shifts > 0);
      const measures = {
        ...photographerMeasures(days, norm, photoStars(city, employeeId, period)),
        battle: battles.get(employeeId) ?? NO_DUELS,
      };
      const eligible = exits >= publicShifts && hasEnoughPlans(days, formula);
      const verdict = judge({ measures, weights: formula.photographer, exits, reliableShifts, eligible });
      return { employeeId, name, city: city.code, ...verdict };
    })
    .sort((one, other) => other.score - one.score || one.name.localeCompare(other.name, "ru"));
  // Needs the sorted rows, as a place is the position among eligible rows only. If the second of
  // three is not eligible, it stays where it is without a rank, and the third gets place 2.
  for (const [place, row] of rows.filter(({ eligible }) => eligible).entries()) row.rank = place + 1;
  return rows;
}

function rateLeader(city: City, period: Period, formula: RatingFormula, team: readonly Rating[]): Rating | undefined {
  const leader = leaderOf(city);
  const teamScores = team.map(({ score }) => score);
  // For a leader, closed days take the role of exits: the same minimums are compared with them,
  // and without any there is no rating.
  const { measures, closedDays: exits } = leaderMeasures(city, period, teamScores);
  if (!leader || exits === 0) return undefined;
  const { publicShifts, reliableShifts } = formula.minimums;
  const battle = battleMeasures(city, "city", period.to, formula.eloHalfLifeDays).get(city.code) ?? NO_DUELS;
  const evidence = { measures: { ...measures, battle }, weights: formula.leader, exits, reliableShifts };
  // A leader without an employee card gets an id made from the account, so the rating still has a
  // key of its own.
  return {
    employeeId: leader.employeeId ?? `account:${leader.id}`,
    name: leader.fullName,
    city: city.code,
    basis: "current_city_leader",
    ...judge({ ...evidence, eligible: exits >= publicShifts }),
  };
}

export function ratingsOf(city: City, asked: Period, formula = activeFormula(city.world)): Ratings {
  const today = businessDate(city);
  // The end is held to today, since duels fade by the days up to `period.to`: a month that is
  // still running would otherwise count days to come as idle.
  const period = asked.to < today ? asked : { from: asked.from, to: today };
  const rows = ratePhotographers(city, period, formula);
  // Photographers are rated first because the leader's team component is the mean of their scores,
  // including those who have no rank.
  return { formula, rows, leader: rateLeader(city, period, formula, rows) };
}

/**
 * One person can have both ratings, when the city's leader also has closed shifts.
 */
export function ratingsOfPerson({ rows, leader }: Ratings, id: string) {
  return {
    photographer: rows.find(({ employeeId }) => employeeId === id),
    leader: leader?.employeeId === id ? leader : undefined,
  };
}
