// What the boards and the personal card both read. A member that is missing is empty, never an error.
import type { GameBadge, GameLevel, GamePeriodCard } from "../../../contracts/game";
import { asNumber, asRecord, asRecords, asText } from "../../parse";

export function parseLevel(value: unknown): GameLevel {
  const { level, title, emoji, progress, max, next, toNext } = asRecord(value);
  return {
    level: asNumber(level) || 1,
    title: asText(title),
    emoji: asText(emoji),
    progress: Math.min(100, Math.max(0, Math.round(asNumber(progress)))),
    max: max === true,
    next: asText(next),
    toNext: asNumber(toNext),
  };
}

export function parseStreak(value: unknown) {
  const { current, longest } = asRecord(value);
  return { current: asNumber(current), longest: asNumber(longest) };
}

export function parseBadges(list: unknown): GameBadge[] {
  return asRecords(list).map(({ code, tier, title, desc, icon, value, unlocked }) => ({
    code: asText(code),
    tier: asText(tier),
    title: asText(title),
    desc: asText(desc),
    icon: asText(icon),
    value: typeof value === "number" ? value : undefined,
    unlocked: unlocked !== false,
  }));
}

export function parsePeriodCard(value: unknown): GamePeriodCard {
  const reply = asRecord(value);
  const card = asRecord(reply.card);
  return {
    ok: true,
    profile: { full_name: asText(asRecord(reply.profile).full_name) },
    rank: asNumber(reply.rank) || null,
    fieldSize: asNumber(reply.fieldSize),
    period: asText(reply.period),
    isTop: reply.isTop === true,
    isPodium: reply.isPodium === true,
    hero: asText(reply.hero),
    card: {
      employee: asText(card.employee),
      level: parseLevel(card.level),
      streak: parseStreak(card.streak),
      badges: parseBadges(card.badges),
      revenue: asNumber(card.revenue),
      exits: asNumber(card.exits),
      avgPerExit: asNumber(card.avgPerExit),
      bestDay: asNumber(card.bestDay),
    },
  };
}
