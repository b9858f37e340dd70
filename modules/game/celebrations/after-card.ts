// The progress card is read again and again, so the device remembers what it has already celebrated.
import type { GameProfile } from "../../../contracts/game";
import type { Host } from "../../../contracts/host";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { confettiBurst } from "../../../lib/screen/motion/motion";
import { readStored, writeStored } from "../../../lib/storage";
import { isQuietGame } from "../words";
import { gamifLevelUpPop } from "./effects";

const QUEST_XP_KEY = "tk:gamif:xpday";
const LEVEL_KEY = "tk:gamif:lvl";

/** What cannot be remembered is no news, or it would be celebrated at every read. */
function isNews(key: string, value: string): boolean {
  return readStored(key) !== value && writeStored(key, value);
}

export function gamifCelebrations(
  host: Pick<Host, "state" | "toast">,
  { quests, level }: GameProfile,
  box: Element,
): void {
  if (host.state.portalAs || isQuietGame()) return;
  const { date, xpEarnedToday } = quests;
  if (xpEarnedToday > 0 && date && isNews(QUEST_XP_KEY, `${date}:${xpEarnedToday}`)) {
    host.toast(`+${xpEarnedToday} XP за квесты!`, "cheer");
    confettiBurst(box.querySelector("[data-game-quests]") ?? box);
  }
  const isFirstSight = readStored(LEVEL_KEY) === null;
  if (level.title && isNews(LEVEL_KEY, level.title) && !isFirstSight) gamifLevelUpPop(level, gamifReduceMotion());
}
