// Celebrations and sounds. Nobody waits for them: a save or a check is complete without.
import { defineEntry } from "../../lib/define-entry";
import { createTill } from "../../lib/screen/game/till";
import { spawnBadgeUnlock, spawnLevelUp, spawnXpGain } from "./celebrations/effects";
import { clearGameFeedback } from "./celebrations/notice";
import { createCelebrations } from "./celebrations/results";
import { cabinetSurroundings } from "./sound/cabinet";
import {
  audibleOutput,
  gamifSoundEnabled,
  playGamifSound,
  setGamifSound,
  syncGamifSoundToggle,
  unlockGamifAudio,
} from "./sound/output";
import { createReceiptSounds } from "./sound/receipts";
import { isQuietGame } from "./words";

export default defineEntry({
  offersQuietly: [
    "celebrateCheck",
    "celebrateWorkdayGame",
    "celebrateMilestone",
    "setGamifSound",
    "syncGamifSoundToggle",
  ],
  ifLoaded: ["gamifSoundEnabled", "playGamifSound"],
  startsFor: ["photographer"],
  mount(host) {
    // One instance serves both the live object below and the returned members, so effects started
    // either way come from the same `createCelebrations` result.
    const celebrations = createCelebrations(host);
    // Receipt sounds are spread first, so a later member of the same name would win over them. The
    // object is frozen, so its members cannot be replaced once it is published.
    globalThis.TarkelGamificationLive = Object.freeze({
      ...createReceiptSounds(cabinetSurroundings(host.state), createTill(audibleOutput)),
      isQuietGame,
      clearGameFeedback,
      // The wrapper drops whatever the caller passes: the milestone handed on here is 0.
      confetti: () => celebrations.celebrateMilestone(0),
      spawnXpGain,
      spawnLevelUp,
      spawnBadgeUnlock,
    });
    // A finger counts as a gesture when it is lifted, not when it comes down.
    for (const gesture of ["pointerup", "keydown"]) {
      // Capture on the window hears the gesture even when a handler further down stops it. The
      // host's signal takes both listeners away together.
      addEventListener(gesture, unlockGamifAudio, { capture: true, passive: true, signal: host.signal });
    }
    return { ...celebrations, gamifSoundEnabled, setGamifSound, syncGamifSoundToggle, playGamifSound };
  },
});
