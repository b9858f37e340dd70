/*
 * Celebrates an academy test result with a sound and then either one toast or a series of effects.
 * Where less motion is wanted, the gains are joined into that toast. Otherwise confetti and the XP
 * card come at once, and timers space out the card for a new step and those for badges so that
 * they follow one another.
 */
import type { AcademyTestResult } from "../../../contracts/academy";
import type { Host } from "../../../contracts/host";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { globals } from "../../../lib/globals";
import { confettiBurst } from "../../../lib/screen/motion/motion";
import { badgeEmoji, newStepTitle } from "./result";

const FIRST_CARD_MS = 300;
const AFTER_LEVEL_MS = 2500;
const BADGE_STEP_MS = 900;

function sayInToast({ toast }: Pick<Host, "toast">, result: AcademyTestResult): void {
  const step = newStepTitle(result);
  // One toast takes the place of another, so they are said together.
  const news = [
    result.xpGained > 0 && `+${result.xpGained} XP`,
    step && `Новая ступень: ${step}! 🎉`,
    ...result.newBadges.map(() => "Новый бейдж! 🎓"),
  ].filter(Boolean);
  // False and empty entries are filtered out above, so a result that brought nothing shows no
  // toast.
  if (news.length) toast(news.join(" · "), "success");
}

/** For a passed test, unless the cabinet's board keeps things quiet: the verdict says all of it anyway. */
export function celebrateAcademy(host: Pick<Host, "toast">, result: AcademyTestResult): void {
  globals.playGamifSound(result.rankUp ? "rankup" : "check");
  if (gamifReduceMotion()) return void sayInToast(host, result);
  // May be absent; the optional calls then skip the cards, while the sound and the confetti
  // remain.
  const pops = globalThis.TarkelGamificationLive;
  confettiBurst(document.querySelector("#academyBody .acad-verdict"));
  if (result.xpGained > 0) pops?.spawnXpGain(result.xpGained);
  const hasNewStep = newStepTitle(result) !== "";
  if (hasNewStep) setTimeout(() => pops?.spawnLevelUp(result.newRank ?? 0), FIRST_CARD_MS);
  // Badges wait for the step's card: with a new step, two badges come at 2500 and 3400 ms, without
  // one at 300 and 1200 ms.
  const firstBadge = hasNewStep ? AFTER_LEVEL_MS : FIRST_CARD_MS;
  for (const [place, code] of result.newBadges.entries()) {
    const badge = { emoji: badgeEmoji(code, "🎓"), label: "Новый бейдж" };
    setTimeout(() => pops?.spawnBadgeUnlock(badge), firstBadge + place * BADGE_STEP_MS);
  }
}
