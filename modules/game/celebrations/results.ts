// Turns the server's game result into pops, or into toasts where nothing may move. It computes nothing itself.
import type { Host } from "../../../contracts/host";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { asNumber } from "../../../lib/parse";
import { type ParsedResult, parseGameResult } from "../parse";
import { playGamifSound } from "../sound/output";
import { cabinetMoney, isQuietGame, xpText } from "../words";
import * as effects from "./effects";
import { showGameProgress } from "./notice";

const MOST_EGGS_KEPT = 200;

/**
 * One sound stands for the whole check, in this order: level, badge, record, rank, plain check. A
 * check with a badge and a new rank sounds as "badge", although vibrationOf puts the rank before
 * the badge.
 */
function soundOf({ levelUp, newBadges, recordBeat, rankUp }: ParsedResult): string {
  if (levelUp) return "level";
  if (newBadges.length) return "badge";
  if (recordBeat) return "record";
  return rankUp ? "rankup" : "check";
}

function vibrationOf({ levelUp, rankUp, milestone, recordBeat, newBadges }: ParsedResult): number[] {
  if (levelUp) return [30, 50, 30, 50, 30, 50, 90];
  if (rankUp) return [28, 40, 28, 40, 70];
  return milestone || recordBeat || newBadges.length ? [20, 30, 45] : [16];
}

function vibrate(pattern: number[]): void {
  try {
    // Before the first touch the browser refuses, and complains in the console.
    if (navigator.userActivation?.hasBeenActive !== false) navigator.vibrate?.(pattern);
  } catch {
    // The pops still come.
  }
}

function popAtOnce(amount: number, { xpGained, rankUp, rank, emotion, levelUp }: ParsedResult): void {
  effects.spawnFlyNumber(`+${cabinetMoney(amount)}`);
  if (xpGained > 0) effects.spawnXpGain(xpGained);
  // The rank's pop and the emotion's do not come together, and a new level holds the emotion back
  // too.
  if (rankUp && rank) effects.spawnRankUp(rank.emoji || "🆙", rank.label);
  else if (emotion && !levelUp) effects.spawnEmotionPop(emotion);
}

function queueLargeScreens({ rankUp, levelUp, level, newBadges, recordBeat, egg }: ParsedResult): void {
  // at is the moment when the next large screen may start, and each branch moves it on by the time
  // it takes. With just one badge and an egg, the badge comes at 300, at becomes 1020, and the egg
  // follows at 1240.
  let at = rankUp ? 1500 : 300;
  if (levelUp) {
    setTimeout(() => effects.spawnLevelUp(level), at);
    at += effects.LEVEL_OVERLAY_MS;
  }
  effects.showBadgeCards(newBadges, at);
  // Capped like the cards themselves, so a third badge leaves no gap before the record.
  at += Math.min(effects.MOST_BADGE_CARDS, newBadges.length) * effects.BADGE_STEP_MS;
  if (recordBeat) {
    setTimeout(effects.spawnRecordBeat, at);
    at += effects.RECORD_OVERLAY_MS;
  }
  if (egg) setTimeout(() => effects.spawnEasterEgg(egg), at + 220);
}

/** The write has succeeded by now, and its caller must not hear of a pop that went wrong. */
function harmless<Args extends unknown[]>(celebrate: (...args: Args) => void) {
  return (...args: Args): void => {
    try {
      celebrate(...args);
    } catch (error) {
      console.warn("[game] celebration failed", error);
    }
  };
}

export function createCelebrations({ state, city, toast }: Pick<Host, "state" | "city" | "toast">) {
  const seenEggs = new Set<string>();

  const cheer = (message: string) => toast(message, "cheer");

  function sayInToasts({ emotion, xpGained, levelUp, level, newBadges, recordBeat, egg }: ParsedResult): void {
    if (emotion) cheer(emotion);
    if (xpGained > 0) cheer(`+${xpText(xpGained)}`);
    if (levelUp) cheer(`Новый уровень ${level}! 🎉`);
    for (const { emoji, label } of newBadges) cheer(`Значок получен: ${emoji || "🏅"} ${label}`);
    if (recordBeat) cheer("Личный рекорд смены! 🏆");
    if (egg) cheer(`${egg.emoji || "✨"} ${egg.text || "Красивое число"}`);
  }

  function celebrateCheck(amount: number, result: unknown, { sound = true } = {}): void {
    const game = parseGameResult(result);
    // A quiet game gets one plain sound and the folded line, and none of the pops. With portalAs
    // set even the sound is left out.
    if (isQuietGame()) {
      if (sound && !state.portalAs) playGamifSound("check");
      showGameProgress(game);
      return;
    }
    if (sound) playGamifSound(soundOf(game));
    // The sound has been started by now, so less motion silences nothing: toasts replace only the
    // pops and the vibration.
    if (gamifReduceMotion()) return void sayInToasts(game);
    vibrate(vibrationOf(game));
    popAtOnce(amount, game);
    queueLargeScreens(game);
  }

  function isFirstSight(egg: string): boolean {
    if (seenEggs.has(egg)) return false;
    // Bounds the memory: at the 201st key the set is emptied and starts again.
    if (seenEggs.add(egg).size > MOST_EGGS_KEPT) seenEggs.clear();
    return true;
  }

  function celebrateWorkdayGame(result: unknown, identity = ""): void {
    const game = parseGameResult(result);
    if (isQuietGame()) return void showGameProgress(game);
    const { egg, newBadges } = game;
    // City, date, identity and text make up the key, so the same egg can show again for another
    // shift or day. The order of the test matters too: without an egg nothing is remembered.
    if (egg && isFirstSight([city.code(), state.date, identity, egg.text || "egg"].join("|"))) {
      // The toast comes even where spawnEasterEgg draws nothing, for less motion or a hidden page.
      cheer(`${egg.emoji || "✨"} ${egg.text || "Красивый сбор"}`);
      effects.spawnEasterEgg(egg);
    }
    for (const { emoji, label } of newBadges) cheer(`Достижение фотографа: ${emoji || "🏅"} ${label}`);
    // Every badge has had its toast by now; the sound and the cards are extra, and are left out
    // with less motion.
    if (!newBadges.length || gamifReduceMotion()) return;
    playGamifSound("badge");
    effects.showBadgeCards(newBadges);
  }

  /** With 0, the confetti alone. */
  function celebrateMilestone(value: unknown): void {
    if (isQuietGame()) return;
    const milestone = asNumber(value);
    // From 1000 on the label is in thousands, so 3000 reads "3к", while 500 stays as it is.
    const label = milestone >= 1000 ? `${Math.round(milestone / 1000)}к` : milestone;
    if (milestone) cheer(`Пробил ${label}! 🚀`);
    effects.rainConfetti();
  }

  return {
    celebrateCheck: harmless(celebrateCheck),
    celebrateWorkdayGame: harmless(celebrateWorkdayGame),
    celebrateMilestone: harmless(celebrateMilestone),
  };
}
