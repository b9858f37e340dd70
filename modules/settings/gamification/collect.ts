import type { Achievement, Egg, GamifConfig, Level, Rank } from "../../../contracts/gamif-config";
import { eggCountsRoubles, GAMIF_EMO_EVENTS } from "../../../lib/domain/gamif-config";
import { memeSlots } from "../../../lib/domain/leaderboard-memes";
import { asNumber } from "../../../lib/parse";
import type { RowKind } from "./rows";

/** What an achievement gets where its row is silent, and the least threshold that it may have. */
const PHOTOGRAPHERS = { code: "ach", emoji: "🏅", type: "streak", least: Number.NEGATIVE_INFINITY };
const ROLES = { code: "role_ach", emoji: "🏆", type: "plan_days", least: 1 };

export function text(within: Element, name: string): string {
  return within.querySelector<HTMLInputElement>(`[data-gamif-field="${name}"]`)?.value.trim() ?? "";
}

const bare = (typed: string) => typed.replace(/[\s₽]/g, "").replace(",", ".");
const mayMeanThousands = (typed: string) => /^\d{1,3}\.\d{3}$/.test(typed);

/** 0 for a text that is no number. */
function numberIn(within: Element, name: string): number {
  return asNumber(bare(text(within, name)));
}

/** «3 000, 5000 8000» has three: a blank divides them, too, unless it stands before the thousands of one sum. */
function sumsIn(list: string): string[] {
  return list.replace(/\b\d{1,3}(?:\s\d{3})+\b/g, (sum) => sum.replace(/\s/g, "")).split(/[,\s]+/);
}

/** An egg has a usual number, and a row without a name or a day is not saved. */
function isEmptied(field: HTMLInputElement): boolean {
  const row = field.closest<HTMLElement>("[data-gamif-row]");
  const isSaved = !row || (row.dataset.gamifRow !== "egg" && (text(row, "label") || text(row, "day")));
  return Boolean(isSaved && field.defaultValue && !field.value.trim());
}

/** The first field that would be saved as another number than the person meant: «5о0» or none as 0, and «1.500» as 1.5. */
export function misreadField(grid: Element): HTMLInputElement | undefined {
  const fields = [...grid.querySelectorAll<HTMLInputElement>("input[data-gamif-field]")];
  return fields.find((field) => {
    const { value, inputMode } = field;
    const name = field.dataset.gamifField;
    if (name === "milestones") return sumsIn(value).some(mayMeanThousands);
    // Of one rouble a thousandth of a point may be given.
    return (
      inputMode === "decimal" &&
      (isEmptied(field) || Number.isNaN(Number(bare(value))) || (name !== "perRub" && mayMeanThousands(bare(value))))
    );
  });
}

const whole = (within: Element, name: string) => Math.round(numberIn(within, name));

function slugCode(label: string): string {
  return label
    .toLowerCase()
    .replace(/[^a-z0-9а-я]+/g, "_")
    .replace(/^_|_$/g, "")
    .slice(0, 24);
}

function rankOf(row: Element): Rank {
  const label = text(row, "label");
  const code = label.toLowerCase().replace(/\s+/g, "_").slice(0, 16);
  return [Math.round(numberIn(row, "threshold") * 100), code, label, text(row, "emoji")];
}

function levelOf(row: Element): Level {
  return [whole(row, "threshold"), text(row, "label"), text(row, "emoji")];
}

function achievementsOf(rows: readonly HTMLElement[], usual: typeof ROLES): Achievement[] {
  const given = new Set<string>();
  return rows.map((row) => {
    const label = text(row, "label");
    let code = row.dataset.code || slugCode(label) || usual.code;
    while (given.has(code)) code += "_";
    given.add(code);
    const rule = { type: text(row, "type") || usual.type, value: Math.max(usual.least, whole(row, "value")) };
    return { code, label, emoji: text(row, "emoji") || usual.emoji, desc: text(row, "desc"), rule };
  });
}

/** The one number is an amount or a count of digits, as the chosen trigger reads it. */
function eggOf(row: Element): Egg {
  const trigger = text(row, "type") || "repdigit";
  const number = whole(row, "value");
  return {
    trigger,
    text: text(row, "label") || "Красивое число",
    emoji: text(row, "emoji") || "✨",
    tone: text(row, "tone") || "sparkle",
    ...(eggCountsRoubles(trigger)
      ? { value: Math.max(1, number) }
      : { min_len: Math.min(9, Math.max(2, number || 4)) }),
  };
}

/** The record to save. A row without a name is one that was added and never filled in. */
export function collectGamif(grid: Element): GamifConfig {
  const rows = (kind: RowKind) => [...grid.querySelectorAll<HTMLElement>(`[data-gamif-row="${kind}"]`)];
  const named = (kind: RowKind) => rows(kind).filter((row) => text(row, "label"));
  const lines = (name: string) =>
    text(grid, name)
      .split("\n")
      .map((line) => line.trim())
      .filter(Boolean);
  const streaks = rows("streak").filter((row) => whole(row, "day") > 0);
  return {
    ranks: named("rank").map(rankOf),
    milestones: sumsIn(text(grid, "milestones"))
      .map((amount) => Math.round(asNumber(amount)))
      .filter((amount) => amount > 0),
    emotions: Object.fromEntries(GAMIF_EMO_EVENTS.map(({ key }) => [key, lines(`emotion-${key}`)])),
    xp: {
      perCheck: whole(grid, "perCheck"),
      perRub: numberIn(grid, "perRub"),
      milestoneBonus: whole(grid, "milestoneBonus"),
      rankUpBonus: whole(grid, "rankUpBonus"),
      recordBonus: whole(grid, "recordBonus"),
    },
    levels: named("level").map(levelOf),
    achievements: achievementsOf(named("achievement"), PHOTOGRAPHERS),
    roleAchievements: {
      cityLead: achievementsOf(named("cityLead"), ROLES),
      regional: achievementsOf(named("regional"), ROLES),
    },
    streakRewards: {
      daysXp: Object.fromEntries(streaks.map((row) => [whole(row, "day"), whole(row, "bonus")])),
      freezeAllowed: Math.max(0, whole(grid, "freezeAllowed")),
    },
    eggs: rows("egg").map(eggOf),
    leaderboardMemes: memeSlots((place, period) => text(grid, `meme-${place}-${period}`)),
  };
}
