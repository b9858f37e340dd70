// The game's replies as the painters need them. A member that is missing or of another type is empty, never an error.
import type {
  GameAchievement,
  GameCityBattle,
  GameLeague,
  GameProfile,
  GameQuest,
  GameResult,
  RoleAchievementsReply,
} from "../../contracts/game";
import { asNumber, asRecord, asRecords, asText, asTexts, isRecord } from "../../lib/parse";
import { parseLevel, parseStreak } from "../../lib/screen/game/parse";

/**
 * Serves earned, locked and newly won badges alike. `progress` stays undefined unless the reply
 * holds a record there, and `goalHtml` then draws no meter.
 */
function parseAchievement({ code, emoji, label, desc, progress }: Record<string, unknown>): GameAchievement {
  const { pct, have, need } = asRecord(progress);
  return {
    code: asText(code),
    emoji: asText(emoji),
    label: asText(label),
    desc: asText(desc),
    progress: isRecord(progress) ? { pct: asNumber(pct), have: asNumber(have), need: asNumber(need) } : undefined,
  };
}

/**
 * `rank` and `egg` exist only when the raw member is truthy, so a painter can test the member
 * itself instead of its texts. Flags must be exactly `true`: a 1 or the text "true" counts as
 * false. `satisfies` checks the shape against the contract and still leaves the narrower inferred
 * type for `ParsedResult`.
 */
export function parseGameResult(value: unknown) {
  const game = asRecord(value);
  const [rank, egg] = [asRecord(game.rank), asRecord(game.egg)];
  return {
    streakDays: asNumber(game.streakDays),
    rank: game.rank ? { code: asText(rank.code), label: asText(rank.label), emoji: asText(rank.emoji) } : undefined,
    rankUp: game.rankUp === true,
    xpGained: asNumber(game.xpGained),
    level: asNumber(game.level),
    levelUp: game.levelUp === true,
    milestone: asNumber(game.milestone),
    newBadges: asRecords(game.newBadges).map(parseAchievement),
    recordBeat: game.recordBeat === true,
    egg: game.egg ? { emoji: asText(egg.emoji), text: asText(egg.text), tone: asText(egg.tone) } : undefined,
    emotion: asText(game.emotion),
  } satisfies GameResult;
}

export type ParsedResult = ReturnType<typeof parseGameResult>;

/**
 * Target and progress are raised to at least 0, so -5 becomes 0 and the meter gets no negative
 * figure. `xp` is passed on as it is, and `questHtml` shows it only when it is above 0.
 */
function parseQuest({ key, emoji, title, target, progress, done, unit, xp }: Record<string, unknown>): GameQuest {
  return {
    key: asText(key),
    emoji: asText(emoji),
    title: asText(title),
    target: Math.max(0, asNumber(target)),
    progress: Math.max(0, asNumber(progress)),
    done: done === true,
    unit: asText(unit),
    xp: asNumber(xp),
  };
}

/**
 * The result is a league even when the reply has none. Its `rows` are then empty, and that is what
 * `renderGamifLeague` takes as nothing to show.
 */
function parseLeague(value: unknown): GameLeague {
  const league = asRecord(value);
  const rows = asRecords(league.rows).map(({ rank, name, me, revenue }) => ({
    rank: asNumber(rank),
    name: asText(name),
    me: me === true,
    revenue: asNumber(revenue),
  }));
  // A missing or zero size falls back to the number of rows, because the zone of those who drop is
  // counted from the bottom. Four rows with no size and `demote` 1 give a size of 4, so only a
  // rank above 3 is marked as falling.
  return {
    emoji: asText(league.emoji),
    name: asText(league.name),
    size: asNumber(league.size) || rows.length,
    promote: asNumber(league.promote),
    demote: asNumber(league.demote),
    tier: asNumber(league.tier),
    tiers: asRecords(league.tiers).map(({ name, emoji }) => ({ name: asText(name), emoji: asText(emoji) })),
    rows,
  };
}

/**
 * A battle needs both sides. With either one missing the whole battle is undefined and its panel
 * is left out, whatever `diff` and `leading` say.
 */
function parseBattle(value: unknown): GameCityBattle | undefined {
  const { my, rival, diff, leading } = asRecord(value);
  if (!isRecord(my) || !isRecord(rival)) return undefined;
  // Sums are held at 0 or more, which keeps the share of the rope in `renderGamifBattle` between 0
  // and 100.
  const side = ({ code, title, sum, exits }: Record<string, unknown>) => ({
    code: asText(code),
    title: asText(title),
    sum: Math.max(0, asNumber(sum)),
    exits: asNumber(exits),
  });
  return { my: side(my), rival: side(rival), diff: asNumber(diff), leading: leading === true };
}

/**
 * `ok` is set here and not read from the reply, so a failed request has to be told apart before
 * parsing. An empty record still gives a full profile with empty lists, zero figures and no
 * battle, and the painters rely on every list being there.
 */
export function parseProfile(value: unknown): GameProfile {
  const reply = asRecord(value);
  const quests = asRecord(reply.quests);
  return {
    ok: true,
    xp: asNumber(reply.xp),
    level: parseLevel(reply.level),
    streak: parseStreak(reply.streak),
    records: { bestShiftRub: asNumber(asRecord(reply.records).bestShiftRub) },
    achievements: asRecords(reply.achievements).map(parseAchievement),
    locked: asRecords(reply.locked).map(parseAchievement),
    quests: {
      date: asText(quests.date),
      xpEarnedToday: asNumber(quests.xpEarnedToday),
      daily: asRecords(quests.daily).map(parseQuest),
      weekly: asRecords(quests.weekly).map(parseQuest),
    },
    league: parseLeague(reply.league),
    cityBattle: parseBattle(reply.cityBattle),
    fame: asRecords(reply.fame).map(({ month, label, winners }) => ({
      month: asText(month),
      label: asText(label),
      winners: asRecords(winners).map(({ emoji, cat, name, cityTitle, value }) => ({
        emoji: asText(emoji),
        cat: asText(cat),
        name: asText(name),
        cityTitle: asText(cityTitle),
        value: asText(value),
      })),
    })),
  };
}

/**
 * Any `offlineSavedAt` other than undefined, even null, empties `newlyUnlocked`. The lists and
 * counts are kept either way.
 */
export function parseRoleAchievements(value: unknown): RoleAchievementsReply {
  const reply = asRecord(value);
  return {
    ok: true,
    role: asText(reply.role),
    scope: asTexts(reply.scope),
    totalCount: asNumber(reply.totalCount),
    unlockedCount: asNumber(reply.unlockedCount),
    achievements: asRecords(reply.achievements).map(parseAchievement),
    locked: asRecords(reply.locked).map(parseAchievement),
    // The device's copy tells of news that was told when it was saved.
    newlyUnlocked: reply.offlineSavedAt === undefined ? asTexts(reply.newlyUnlocked) : [],
  };
}
