// The quests are the same every day and every week. Sums are named in roubles.
import type { GameQuest, GameQuests } from "../../contracts/game";
import { mondayOf } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import type { GameDay } from "./days";

/**
 * Also the sign by which `standing` knows a target that must be scaled to the city's currency.
 */
export const MONEY_UNIT = "₽";

interface Quest extends Omit<GameQuest, "progress" | "done"> {
  /** What one day adds to it. */
  count(day: GameDay): number;
}

const checks = (day: GameDay) => day.checkCount;
const takings = (day: GameDay) => day.checkSum;

const DAILY: readonly Quest[] = [
  { key: "day-checks", emoji: "🧾", title: "Пробей десять чеков", target: 10, unit: "чек", xp: 30, count: checks },
  {
    key: "day-takings",
    emoji: "💰",
    title: "Собери кассу дня",
    target: 6000,
    unit: MONEY_UNIT,
    xp: 50,
    count: takings,
  },
  {
    key: "day-big-check",
    emoji: "💎",
    title: "Пробей крупный чек",
    target: 1000,
    unit: MONEY_UNIT,
    xp: 20,
    // Right for a daily quest only, as `standing` adds up the days: over a week it would give the
    // sum of the best checks.
    count: (day) => day.bestCheck,
  },
];

const WEEKLY: readonly Quest[] = [
  {
    key: "week-exits",
    emoji: "📅",
    title: "Выйди на смену четыре раза",
    target: 4,
    unit: "вых",
    xp: 100,
    // Every day in the list is one exit, whatever it holds.
    count: () => 1,
  },
  {
    key: "week-takings",
    emoji: "🚀",
    title: "Собери кассу недели",
    target: 25_000,
    unit: MONEY_UNIT,
    xp: 150,
    count: takings,
  },
];

/**
 * Takes `count` out, so the reply holds plain data. Progress stops at the target, which is why
 * equality means done: at a scale of 5 the 6000 becomes 30,000, and takings of 32,000 show as
 * 30,000.
 */
function standing({ count, ...quest }: Quest, days: readonly GameDay[], moneyScale: number): GameQuest {
  const target = quest.unit === MONEY_UNIT ? quest.target * moneyScale : quest.target;
  const progress = Math.min(target, sumOf(days, count));
  return { ...quest, target, progress, done: progress === target };
}

/**
 * All or nothing: an unfinished quest gives no part of its xp.
 */
function rewards(quests: readonly GameQuest[]): number {
  return sumOf(quests, ({ done, xp }) => (done ? xp : 0));
}

/** `days` need hold no more than the date's week. A week's quest pays on the day that completes it. */
export function questsOn(days: readonly GameDay[], date: string, moneyScale: number): GameQuests {
  const monday = mondayOf(date);
  const earlier = days.filter((day) => monday <= day.date && day.date < date);
  const today = days.filter((day) => day.date === date);
  const daily = DAILY.map((quest) => standing(quest, today, moneyScale));
  const weekly = WEEKLY.map((quest) => standing(quest, [...earlier, ...today], moneyScale));
  // What the week's quests had already paid before this date. With the fourth exit on Thursday,
  // Thursday gets 100 − 0 and Friday 100 − 100. A date without a day of its own gets 0.
  const paidBefore = rewards(WEEKLY.map((quest) => standing(quest, earlier, moneyScale)));
  return { date, xpEarnedToday: rewards(daily) + rewards(weekly) - paidBefore, daily, weekly };
}
