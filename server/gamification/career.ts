// The one calculation of the game: a person's days and the network's rules give experience, level, streak and badges.
import type { GameAchievement, GameLevel, GameStreak } from "../../contracts/game";
import type { Achievement, GamifConfig, Level } from "../../contracts/gamif-config";
import { formatAmount, sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import type { GameDay } from "./days";
import { questsOn } from "./quests";
import { type FormerRule, formerRulesOf, gamificationOf } from "./records";
import { streakOver } from "./streak";

/**
 * Counts entries of the day list, not calendar days.
 */
const WEEK_DAYS = 7;

/** The rules name roubles; `moneyScale` units of the city's currency count as one. */
export interface Rules extends GamifConfig {
  moneyScale: number;
  /**
   * Rules that used to hold, by badge code; a badge earned under one of them is kept.
   */
  former?: ReadonlyMap<string, readonly FormerRule[]>;
}

/**
 * A badge in `locked` carries its progress, and one in `achievements` has none.
 */
export interface Career {
  xp: number;
  level: GameLevel;
  streak: GameStreak;
  bestShift: number;
  achievements: GameAchievement[];
  locked: GameAchievement[];
}

/** "{amount}" in an achievement's hint becomes its sum in the city's own money. */
export function rulesOf({ world, seed: { moneyScale }, currencyCode, locale }: City): Rules {
  const rules = gamificationOf(world);
  const achievements = rules.achievements.map((badge) => {
    const amount = formatAmount(badge.rule.value * moneyScale, currencyCode, locale);
    // Copies the badge, so the stored text keeps its placeholder for cities with other money.
    return { ...badge, desc: badge.desc.replace("{amount}", amount) };
  });
  return { ...rules, achievements, moneyScale, former: formerRulesOf(world).photographers };
}

/** Below the first step one is on it already. */
export function levelOn(ladder: readonly Level[], points: number): GameLevel {
  // Needs the ladder in rising order. With steps at 0, 100 and 300, 150 points give place 1, so
  // level 2, 25 percent progress and 150 still to go. Below every step findLastIndex returns -1,
  // which becomes 0.
  const place = Math.max(
    0,
    ladder.findLastIndex(([threshold]) => threshold <= points),
  );
  const [from = 0, title = "", emoji = ""] = ladder[place] ?? [];
  const [to, next = ""] = ladder[place + 1] ?? [];
  if (to === undefined) return { level: place + 1, title, emoji, progress: 100, max: true, next, toNext: 0 };
  // Here `to` lies above the points, so the result stays under 100 and the divisor above zero.
  const progress = points > from ? Math.floor(((points - from) * 100) / (to - from)) : 0;
  return { level: place + 1, title, emoji, progress, max: false, next, toNext: to - points };
}

export function milestonesAt({ milestones, moneyScale }: Rules, checkSum: number): number[] {
  return milestones.map((roubles) => roubles * moneyScale).filter((amount) => amount <= checkSum);
}

/** A rank that everybody starts with is not one that was taken. */
export function ranksTaken({ ranks, moneyScale }: Rules, checkSum: number): number {
  // Rank thresholds are in hundredths and check sums in whole units, hence the 100: at scale 1 a
  // threshold of 500000 is taken at 5000.
  return ranks.filter(([minor]) => minor > 0 && minor * moneyScale <= checkSum * 100).length;
}

/** Of the days that brought money. */
export function streaksOf(
  { freezeAllowed }: Pick<Rules["streakRewards"], "freezeAllowed">,
  days: readonly Pick<GameDay, "date" | "checkCount" | "revenue">[],
  today: string,
) {
  // Revenue typed by a manager may stand without checks, so either one makes a worked day.
  const worked = days.filter(({ checkCount, revenue }) => checkCount > 0 || revenue > 0).map(({ date }) => date);
  return streakOver(worked, freezeAllowed, today);
}

/**
 * Replays the days from the oldest on, since the record bonus depends on what came before. Nothing
 * is carried over from earlier calls.
 */
function experienceOf(rules: Rules, days: readonly GameDay[], streaks: ReadonlyMap<string, number>): number {
  const { xp, moneyScale, streakRewards } = rules;
  let [total, record] = [0, 0];
  for (const [place, { date, revenue, checkCount, checkSum }] of days.entries()) {
    total += checkCount * xp.perCheck + Math.round((checkSum / moneyScale) * xp.perRub);
    total += milestonesAt(rules, checkSum).length * xp.milestoneBonus + ranksTaken(rules, checkSum) * xp.rankUpBonus;
    // The bonus belongs to the exact streak length reached that day, and a length without an entry
    // adds nothing.
    total += streakRewards.daysXp[streaks.get(date) ?? 0] ?? 0;
    // Hands over the day itself and up to seven entries before it: place 10 gets entries 3 to 10.
    total += questsOn(days.slice(Math.max(0, place - WEEK_DAYS), place + 1), date, moneyScale).xpEarnedToday;
    // The first day with money only sets the record. Revenues of 1000, 800 and 1200 earn one
    // bonus, on the third day.
    if (record > 0 && revenue > record) total += xp.recordBonus;
    record = Math.max(record, revenue);
  }
  return total;
}

/** How far somebody is with a rule. */
type Measure = (rule: Achievement["rule"]) => readonly [have: number, need: number];

/** `measureUntil` goes by the days up to that date. */
export function sortAchievements(
  list: readonly Achievement[],
  measure: Measure,
  former: Rules["former"],
  measureUntil: (date: string) => Measure,
): Pick<Career, "achievements" | "locked"> {
  const isMet = ([have, need]: ReturnType<Measure>) => have >= need;
  const all = list.map(({ rule, ...badge }): GameAchievement => {
    const [have, need] = measure(rule);
    // A function, so that the costly replay of earlier days runs only when the present rule is not
    // met.
    const keeps = () => former?.get(badge.code)?.some((each) => isMet(measureUntil(each.until)(each.rule)));
    return isMet([have, need]) || keeps()
      ? badge
      : { ...badge, progress: { have, need, pct: Math.floor((have * 100) / need) } };
  });
  return { achievements: all.filter(({ progress }) => !progress), locked: all.filter(({ progress }) => progress) };
}

/**
 * Works out the totals once and returns a measure that closes over them, so that the present and
 * any earlier date are judged by the same code.
 */
function standing(rules: Rules, days: readonly GameDay[], today: string, learntXp: number) {
  const { lengths, current, longest } = streaksOf(rules.streakRewards, days, today);
  const streak = { current, longest };
  const xp = experienceOf(rules, days, lengths) + learntXp;
  const bestShift = Math.max(0, ...days.map(({ revenue }) => revenue));
  // A yes or no rule is measured as 0 or 1 out of 1.
  const onSomeDay = (holds: (day: GameDay) => boolean) => [Number(days.some(holds)), 1] as const;

  const measure: Measure = ({ type, value }) => {
    const amount = value * rules.moneyScale;
    if (type === "streak") return [streak.longest, value];
    if (type === "shift") return [bestShift, amount];
    if (type === "career_xp") return [xp, value];
    if (type === "checks_count") return [sumOf(days, ({ checkCount }) => checkCount), value];
    if (type === "shift_exact") return onSomeDay(({ revenue }) => revenue === amount);
    // A day without a known check hour holds Infinity and so never counts as early.
    if (type === "early_check") return onSomeDay(({ firstCheckHour }) => firstCheckHour < value);
    // Any type not named above ends here. It takes a milestone that was reached, not just the sum:
    // with milestones 5000 and 10000 and a rule of 7000, a day of 9000 does not count at scale 1.
    return onSomeDay(({ checkSum }) => milestonesAt(rules, checkSum).some((milestone) => milestone >= amount));
  };
  return { xp, streak, bestShift, measure };
}

/** `days` are in order, and none lies after `today`. `learntXp` is what the academy has given. */
export function careerOf(rules: Rules, days: readonly GameDay[], today: string, learntXp = 0): Career {
  const { measure, ...now } = standing(rules, days, today, learntXp);
  const measureUntil = (until: string) => {
    // Dates are compared as text, which works because year, month and day come in that order.
    const before = days.filter(({ date }) => date <= until);
    return standing(rules, before, until, learntXp).measure;
  };
  const badges = sortAchievements(rules.achievements, measure, rules.former, measureUntil);
  return { ...now, level: levelOn(rules.levels, now.xp), ...badges };
}
