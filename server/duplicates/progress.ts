// The game stores nothing, so the joined progress is simply the career of all that the cards worked and learnt.
import type { GameProgress, GamificationMergePlan } from "../../contracts/duplicates";
import { academyOf } from "../academy/academy";
import { joinLearners, pointsOf } from "../academy/progress";
import { type Learner, learnerOf } from "../academy/records";
import { type Career, careerOf, rulesOf } from "../gamification/career";
import { type GameDay, gameDaysOf } from "../gamification/days";
import type { City } from "../ground/world";
import type { Card } from "../team/cards";
import { businessDate } from "../workday/days";

/**
 * Flattens a career into the figures that the contract names. bestShift goes out multiplied by
 * 100, so 1250 becomes 125000.
 */
function progressOf({ xp, level, achievements, streak, bestShift }: Career): GameProgress {
  return {
    xp,
    level: level.level,
    achievementsCount: achievements.length,
    streakDays: streak.current,
    bestShiftMinor: bestShift * 100,
  };
}

/**
 * Joins two records of one date. Amounts and counts add up, while the best check is the larger and
 * the first check hour the earlier: 3000 and 2000 of revenue give 5000, best checks of 900 and
 * 1200 give 1200. Whatever is not listed comes from the first argument alone.
 */
function together(one: GameDay, other: GameDay): GameDay {
  return {
    ...one,
    revenue: one.revenue + other.revenue,
    checkCount: one.checkCount + other.checkCount,
    checkSum: one.checkSum + other.checkSum,
    bestCheck: Math.max(one.bestCheck, other.bestCheck),
    firstCheckHour: Math.min(one.firstCheckHour, other.firstCheckHour),
  };
}

/** Nothing to agree to unless several cards have progress. */
export function gamificationPlan(city: City, cards: readonly Card[]): GamificationMergePlan | undefined {
  const academy = academyOf(city.world);
  // The single careers and the joined one all go through here, with the same city rules and
  // business date, so that sources and result can be compared.
  const careerFrom = (days: readonly GameDay[], learner: Learner) =>
    careerOf(rulesOf(city), days, businessDate(city), pointsOf(learner));
  const played = cards
    .map(({ employee: { id, fullName } }) => ({
      id,
      days: gameDaysOf(city, { employeeId: id, name: fullName }),
      learner: learnerOf(academy, id),
    }))
    .filter(({ days, learner }) => days.length || learner.awards.size);
  if (played.length < 2) return undefined;
  // One entry for each date: cards that worked on the 1st and 2nd and on the 2nd and 3rd give
  // three days, not four.
  const byDate = new Map<string, GameDay>();
  for (const day of played.flatMap(({ days }) => days)) {
    const known = byDate.get(day.date);
    byDate.set(day.date, known ? together(known, day) : day);
  }
  // The map holds its dates card by card, so they are sorted before the career is counted. The
  // reduce needs no starting value, because at least two cards have got this far.
  const joined = careerFrom(
    [...byDate.values()].sort((one, other) => one.date.localeCompare(other.date)),
    played.map(({ learner }) => learner).reduce(joinLearners),
  );
  return {
    policy: "combine",
    sources: played.map(({ id, days, learner }) => ({ employeeId: id, ...progressOf(careerFrom(days, learner)) })),
    result: { ...progressOf(joined), achievements: joined.achievements.map(({ label }) => label) },
  };
}
