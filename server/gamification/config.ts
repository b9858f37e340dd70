/*
 * Serves and saves the rules of the game, one set for the whole network. A save is parsed, then
 * the guard compares it with what the sender saw and what is stored. After that every part is
 * checked, and only then is the stored object changed, inside the audit trail. The checks throw at
 * the first fault, so a refused form leaves the stored rules as they were.
 */
import type { Achievement, Egg, GamifConfig } from "../../contracts/gamif-config";
import {
  type Choices,
  GAMIF_ACH_TYPES,
  GAMIF_EGG_TONES,
  GAMIF_EGG_TRIGGERS,
  GAMIF_LENGTHS,
  GAMIF_ROLE_ACH_TYPES,
  parseGamifConfig,
} from "../../lib/domain/gamif-config";
import { MEME_CATALOG } from "../../lib/domain/leaderboard-memes";
import { isRecord } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { demandUnmoved, readText, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { isApprover, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { gamificationOf, keepFormerRules } from "./records";

function refuseUnless(holds: boolean, message: string): void {
  if (!holds) throw new Refusal(400, message);
}

function checkNamed(place: string, name: string, maxLength: number, emoji: string): void {
  // Trimmed before the test, so a name of nothing but spaces is refused.
  refuseUnless(readText(name, place, maxLength).trim() !== "", `${place}: нужно название`);
  readText(emoji, `${place}, эмодзи`, GAMIF_LENGTHS.emoji);
}

function checkAchievements(list: readonly Achievement[], types: Choices, descLength: number, least: number): void {
  for (const { code, label, emoji, desc, rule } of list) {
    const place = `Достижение «${label}»`;
    checkNamed(place, label, GAMIF_LENGTHS.label, emoji);
    readText(desc, `${place}, описание`, descLength);
    readWhole(rule.value, `${place}, порог`, least);
    // Looks at own keys only, so an inherited name such as "toString" is no valid type.
    refuseUnless(Object.hasOwn(types, rule.type), `${place}: выбери условие из списка`);
    // The count includes the entry itself, so exactly one match means the code is unique. Of two
    // equal codes the earlier entry is the one named in the refusal.
    refuseUnless(code !== "" && list.filter((one) => one.code === code).length === 1, `${place}: нужен свой код`);
  }
}

function checkEgg({ trigger, text, emoji, tone, value, min_len }: Egg): void {
  const place = `Пасхалка «${text}»`;
  checkNamed(place, text, GAMIF_LENGTHS.eggText, emoji);
  const isKnown = Object.hasOwn(GAMIF_EGG_TRIGGERS, trigger) && Object.hasOwn(GAMIF_EGG_TONES, tone);
  refuseUnless(isKnown, `${place}: выбери условие и оттенок из списка`);
  // An egg goes either by a sum or by the length of a number; the length, from 2 to 9, matters
  // only when no sum is given.
  if (value === undefined) readWhole(min_len, `${place}, длина числа`, 2, 9);
  else readWhole(value, `${place}, сумма`, 1);
}

function checkProgress({ ranks, levels, milestones, xp, streakRewards }: GamifConfig): void {
  refuseUnless(ranks.length > 0, "Нужен хотя бы один ранг");
  refuseUnless(levels.length > 0, "Нужен хотя бы один уровень");
  for (const [thresholdMinor, , label, emoji] of ranks) {
    checkNamed(`Ранг «${label}»`, label, GAMIF_LENGTHS.title, emoji);
    // Rank thresholds are kept in hundredths but checked in whole units, with any remainder
    // dropped.
    readWhole(Math.floor(thresholdMinor / 100), `Ранг «${label}», порог`);
  }
  for (const [threshold, title, emoji] of levels) {
    checkNamed(`Уровень «${title}»`, title, GAMIF_LENGTHS.title, emoji);
    readWhole(threshold, `Уровень «${title}», порог`);
  }
  for (const amount of milestones) readWhole(amount, "Милстоун", 1);
  // The rate per rouble may be a fraction, so it is set apart from the bonuses, which must be
  // whole. NaN fails both comparisons and is refused too.
  const { perRub, ...bonuses } = xp;
  refuseUnless(perRub >= 0 && perRub <= 1000, "XP за каждый ₽: нужно число от 0 до 1 000");
  for (const bonus of Object.values(bonuses)) readWhole(bonus, "XP за чек");
  for (const [day, bonus] of Object.entries(streakRewards.daysXp)) {
    readWhole(day, "День серии", 1);
    readWhole(bonus, `Бонус за день серии ${day}`);
  }
  readWhole(streakRewards.freezeAllowed, "Заморозок серии");
}

/** A refusal names the row, because the form has six tabs. */
function checkConfig(config: GamifConfig): void {
  checkProgress(config);
  checkAchievements(config.achievements, GAMIF_ACH_TYPES, GAMIF_LENGTHS.desc, 0);
  for (const scope of ["cityLead", "regional"] as const) {
    // Role badges need a threshold of at least 1, while the photographers' may be 0.
    checkAchievements(config.roleAchievements[scope], GAMIF_ROLE_ACH_TYPES[scope], GAMIF_LENGTHS.roleDesc, 1);
  }
  config.eggs.forEach(checkEgg);
  for (const text of Object.values(config.emotions).flat()) readText(text, "Текст поздравления");
  for (const [place, slots] of Object.entries(config.leaderboardMemes)) {
    // A slot accepts only memes of its own kind, so an id valid for another place is refused.
    const offered = ["", ...MEME_CATALOG.filter(({ kind }) => kind === place).map(({ id }) => id)];
    for (const id of Object.values(slots)) refuseUnless(offered.includes(id), "Выбери мем из списка");
  }
}

/** Ladders are climbed from below, in whatever order their steps were typed. */
function inOrder(config: GamifConfig): GamifConfig {
  // Level lookup takes the last step at or below the points and relies on this order. Repeated
  // milestones are dropped because each one reached pays its own bonus. Sorting works on copies,
  // so the given config keeps its order.
  return {
    ...config,
    ranks: config.ranks.toSorted(([a], [b]) => a - b),
    levels: config.levels.toSorted(([a], [b]) => a - b),
    milestones: [...new Set(config.milestones)].sort((a, b) => a - b),
  };
}

const configTrail = auditTrail<GamifConfig>({
  entity: "gamif_config",
  right: isApprover,
  // There is a single config, so its id is fixed, and the guard asks for the last change by that
  // same id.
  describe: (config) => ({ id: "network", city: null, fields: { ...config }, target: { route: "settings" } }),
});

export const configRoutes = [
  read("GET /api/gamif-config", {
    who: isApprover,
    find: noCity,
    reply: ({ world }) => ({ ok: true, ...gamificationOf(world) }),
  }),
  write("POST /api/gamif-config", {
    who: isApprover,
    find: noCity,
    guard(call) {
      const { world, body } = call;
      const stored = gamificationOf(world);
      // A request without a `before` object passes undefined on to the comparison.
      const before = isRecord(body.before) ? parseGamifConfig(body.before) : undefined;
      const lastChange = configTrail.lastChange(call, "network");
      // The incoming config is put in order first, as the stored one was when it was saved, so
      // typing the steps in another order does not look like a change.
      demandUnmoved({ before }, stored, inOrder(parseGamifConfig(body)), { ok: true, ...stored }, lastChange);
    },
    apply(call) {
      const [stored, config] = [gamificationOf(call.world), parseGamifConfig(call.body)];
      // Must come before the trail and the writes, because a refusal here has to leave everything
      // untouched.
      checkConfig(config);
      configTrail.changed(call, stored, { action: "gamif_config.update" }, () => {
        // Runs while the world still holds the old rules; after the assignment below they would be
        // gone.
        keepFormerRules(call.world, config);
        Object.assign(stored, inOrder(config));
      });
      return { ok: true, ...stored };
    },
  }),
];
