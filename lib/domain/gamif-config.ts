/*
 * Holds the choices and labels for the game's settings and turns a loosely typed record into a
 * complete GamifConfig. Parsing goes from the outer record inwards: each part is first coerced to
 * a list or a record, then its fields to text or numbers, so nested reads have something to read
 * from. Values are not checked against the choices above, so an unknown achievement type or egg
 * trigger passes through as text. Emotions are the exception: only the keys of GAMIF_EMO_EVENTS
 * are kept. Empty meme slots are filled from the defaults of the leaderboard.
 */
import type { Achievement, Egg, GamifConfig, RoleScope } from "../../contracts/gamif-config";
import { asNumber, asRecord, asRecords, asText, mapValues } from "../parse";
import { DEFAULT_MEMES, memeSlots } from "./leaderboard-memes";

/** The server's values with their labels, in the order in which they are offered. */
export type Choices = Readonly<Record<string, string>>;

export const GAMIF_ACH_TYPES: Choices = {
  streak: "Серия дней",
  shift: "Сбор за смену ₽",
  shift_exact: "Сбор ровно N ₽",
  career_xp: "Карьерный XP",
  checks_count: "Всего чеков",
  milestone: "Взят милстоун",
  early_check: "Чек раньше N часов",
};

/**
 * One code can mean different things in the two scopes: `plan_days` counts a city's days for a
 * leader and a region's for a regional. Look a label up by scope first, then by code.
 */
export const GAMIF_ROLE_ACH_TYPES: Readonly<Record<RoleScope, Choices>> = {
  cityLead: {
    closed_days: "Закрытых дней",
    plan_days: "Дней в плане",
    max_exits: "Фотографов за день",
    best_revenue: "Сбор города за день ₽",
    plan_streak: "Дней в плане подряд",
  },
  regional: {
    plan_days: "Дней региона в плане",
    cities_plan_same_day: "Городов в плане за день",
    all_cities_plan: "Все города в плане",
    best_revenue: "Сбор региона за день ₽",
    plan_streak: "Дней региона в плане подряд",
  },
};

export const GAMIF_EGG_TRIGGERS: Choices = {
  repdigit: "Одинаковые цифры (4444)",
  palindrome: "Палиндром (1221)",
  ladder: "Лесенка (1234)",
  round: "Кратно числу",
  exact: "Ровно число",
};

export const GAMIF_EGG_TONES: Choices = { sparkle: "✨ мягкий", gold: "💛 золото", neon: "💜 неон" };

/** The hint names what a text may contain. */
export const GAMIF_EMO_EVENTS = [
  { key: "check", label: "За каждый чек (общий фолбэк)", hint: "{amount}" },
  { key: "check_low", label: "Чек мелкий · до 99 ₽", hint: "{amount}" },
  { key: "check_mid", label: "Чек средний · 100–499 ₽", hint: "{amount}" },
  { key: "check_high", label: "Чек крупный · 500–999 ₽", hint: "{amount}" },
  { key: "check_epic", label: "Чек эпик · 1000 ₽ и выше", hint: "{amount}" },
  { key: "rank", label: "Новый ранг (level-up)", hint: "{rank} · {amount}" },
  { key: "milestone", label: "Милстоун за смену", hint: "{milestone} · {amount}" },
  { key: "streak", label: "Серия дней (стрик)", hint: "{streak} · {amount}" },
  { key: "record", label: "Рекорд смены", hint: "{amount}" },
] as const;

export const GAMIF_LENGTHS = { title: 40, label: 60, desc: 120, roleDesc: 140, eggText: 60, emoji: 8 } as const;

/**
 * Decides which number an egg carries. parseEgg writes `value` for these two triggers and
 * `min_len` for the others, so a new trigger that compares with an amount has to be added here as
 * well.
 */
export function eggCountsRoubles(trigger: string): boolean {
  return trigger === "round" || trigger === "exact";
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/**
 * Serves the general achievements and those of both roles. An entry without a rule is kept, with
 * its type and value read from an empty record.
 */
function parseAchievements(list: unknown): Achievement[] {
  return asRecords(list).map(({ code, label, emoji, desc, rule }) => ({
    code: asText(code),
    label: asText(label),
    emoji: asText(emoji),
    desc: asText(desc),
    rule: { type: asText(asRecord(rule).type), value: asNumber(asRecord(rule).value) },
  }));
}

function parseEgg(egg: Record<string, unknown>): Egg {
  // Settled before the rest, since it selects the numeric field: an egg without a trigger becomes
  // `repdigit` and gets `min_len`, 4 by default, even if it came with a `value`.
  const trigger = asText(egg.trigger) || "repdigit";
  return {
    trigger,
    text: asText(egg.text),
    emoji: asText(egg.emoji) || "✨",
    tone: asText(egg.tone) || "sparkle",
    ...(eggCountsRoubles(trigger) ? { value: asNumber(egg.value, 1) } : { min_len: asNumber(egg.min_len, 4) }),
  };
}

/** Gives the record its shape and judges nothing: what is absent counts as empty. */
export function parseGamifConfig(record: Record<string, unknown>): GamifConfig {
  const [emotions, xp] = [asRecord(record.emotions), asRecord(record.xp)];
  const [roles, streak] = [asRecord(record.roleAchievements), asRecord(record.streakRewards)];
  // Ranks and levels are rows read by position, and a row that is no list still yields an entry
  // instead of being dropped. Milestones wrap asNumber in an arrow because `map` would pass the
  // index as its second argument, the fallback. For memes `??` replaces only an absent slot: one
  // saved as empty stays empty, which resolveAsset takes as no meme.
  return {
    ranks: listOf(record.ranks)
      .map(listOf)
      .map(([threshold, code, label, emoji]) => [asNumber(threshold), asText(code), asText(label), asText(emoji)]),
    milestones: listOf(record.milestones).map((amount) => asNumber(amount)),
    emotions: Object.fromEntries(GAMIF_EMO_EVENTS.map(({ key }) => [key, listOf(emotions[key]).map(asText)])),
    xp: {
      perCheck: asNumber(xp.perCheck),
      perRub: asNumber(xp.perRub),
      milestoneBonus: asNumber(xp.milestoneBonus),
      rankUpBonus: asNumber(xp.rankUpBonus),
      recordBonus: asNumber(xp.recordBonus),
    },
    levels: listOf(record.levels)
      .map(listOf)
      .map(([threshold, title, emoji]) => [asNumber(threshold), asText(title), asText(emoji)]),
    achievements: parseAchievements(record.achievements),
    roleAchievements: { cityLead: parseAchievements(roles.cityLead), regional: parseAchievements(roles.regional) },
    streakRewards: {
      daysXp: mapValues(streak.daysXp, asNumber),
      freezeAllowed: asNumber(streak.freezeAllowed),
    },
    eggs: asRecords(record.eggs).map(parseEgg),
    leaderboardMemes: memeSlots((place, period) =>
      asText(asRecord(asRecord(record.leaderboardMemes)[place])[period] ?? DEFAULT_MEMES[place][period]),
    ),
  };
}
