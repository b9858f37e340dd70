/*
 * Builds the complete rule set that a world starts with; `records.ts` uses it as the initial value
 * of the stored rules. Two small builders turn rows into the contract's shapes and derive the
 * codes, so a row states its threshold once. The texts carry marks in braces, which the readers
 * replace with values later. Sums are in roubles except the rank thresholds, which are in kopecks,
 * and it is the readers that apply a city's `moneyScale`.
 */
import type { Achievement, GamifConfig } from "../../contracts/gamif-config";
import { DEFAULT_MEMES } from "../../lib/domain/leaderboard-memes";

// A constant in a template is a value to the dictionaries, so one row serves every sum.
const AMOUNT = "{amount}";
/**
 * `emotionOf` puts the rank's label, the milestone as money and the number of days in place of
 * these three. A mark it has no value for stays in the text as written.
 */
const RANK = "{rank}";
const MILESTONE = "{milestone}";
const STREAK = "{streak}";

/**
 * The code joins the condition and the starting threshold, as in `streak_7`. Former rules and
 * badges already told of are kept under it, so two rows of one list must not share both type and
 * value.
 */
function achievement(emoji: string, label: string, desc: string, type: string, value: number): Achievement {
  return { code: `${type}_${value}`, label, emoji, desc, rule: { type, value } };
}

/**
 * `from` is in kopecks: 300_000 opens «Бронза» at 3000 roubles, or at 15,000 where `moneyScale` is
 * 5.
 */
function rank(from: number, label: string, emoji: string): GamifConfig["ranks"][number] {
  return [from, label.toLowerCase(), label, emoji];
}

/** The rules that hold until an owner changes them. Their texts are translated; what an owner writes is not. */
export function factoryGamification(): GamifConfig {
  // Each call builds a new object and clones the memes, so a change to one world's rules reaches
  // neither another world nor `DEFAULT_MEMES`. The order of `eggs` counts: 4444 is both a repdigit
  // and a palindrome, and the first that fits wins.
  return {
    ranks: [
      rank(0, "Старт", "🌱"),
      rank(300_000, "Бронза", "🥉"),
      rank(500_000, "Серебро", "🥈"),
      rank(1_000_000, "Золото", "🥇"),
    ],
    milestones: [3000, 5000, 8000, 12_000],
    emotions: {
      check: [`Есть чек на ${AMOUNT}!`, "Так держать!"],
      check_low: ["Начало положено"],
      check_mid: [`Хороший кадр: ${AMOUNT}`],
      check_high: [`Крупный чек: ${AMOUNT}`],
      check_epic: [`Вот это съёмка: ${AMOUNT}!`],
      rank: [`Новый ранг: ${RANK}`],
      milestone: [`Рубеж ${MILESTONE} взят`],
      streak: [`Серия: ${STREAK}`],
      record: [`Личный рекорд: ${AMOUNT}`],
    },
    xp: { perCheck: 10, perRub: 0.05, milestoneBonus: 50, rankUpBonus: 100, recordBonus: 200 },
    levels: [
      [0, "Стажёр", "📷"],
      [1000, "Фотограф", "📸"],
      [5000, "Мастер", "🎯"],
      [20_000, "Эксперт", "💎"],
      [60_000, "Ас", "🚀"],
      [150_000, "Легенда", "👑"],
    ],
    achievements: [
      achievement("🔥", "Неделя в строю", "Выйди на смену семь дней подряд", "streak", 7),
      achievement("💰", "Десятка", `Собери ${AMOUNT} за одну смену`, "shift", 10_000),
      achievement("🧾", "Сотня чеков", "Пробей сто чеков", "checks_count", 100),
      achievement("🌅", "Ранняя пташка", "Пробей чек раньше 10 утра", "early_check", 10),
      achievement("🏔️", "Двадцатка", `Собери ${AMOUNT} за одну смену`, "shift", 20_000),
      achievement("📚", "Две тысячи чеков", "Пробей две тысячи чеков", "checks_count", 2000),
    ],
    roleAchievements: {
      cityLead: [
        achievement("📅", "Месяц у руля", "Закрой тридцать дней", "closed_days", 30),
        achievement("🎯", "Пять из пяти", "Выполни план пять дней подряд", "plan_streak", 5),
        achievement("👥", "Большая команда", "Выведи двадцать фотографов за день", "max_exits", 20),
        achievement("🏛️", "Год у руля", "Закрой 365 дней", "closed_days", 365),
      ],
      regional: [
        achievement("🗺️", "Весь регион", "Все города выполнили план в один день", "all_cities_plan", 1),
        achievement("📈", "Декада в плане", "Регион выполнил план десять раз", "plan_days", 10),
        achievement("🔥", "Месяц без провала", "Регион выполнил план тридцать дней подряд", "plan_streak", 30),
      ],
    },
    streakRewards: { daysXp: { 3: 30, 7: 100, 14: 250 }, freezeAllowed: 1 },
    eggs: [
      { trigger: "repdigit", text: "Красивое число", emoji: "✨", tone: "sparkle", min_len: 4 },
      { trigger: "palindrome", text: "Зеркальная сумма", emoji: "🪞", tone: "neon", min_len: 4 },
      { trigger: "round", text: "Ровный счёт", emoji: "🎯", tone: "gold", value: 5000 },
    ],
    leaderboardMemes: structuredClone(DEFAULT_MEMES),
  };
}
