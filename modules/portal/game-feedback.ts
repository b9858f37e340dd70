import type { GameFeedback, ReceiptSoundScope } from "../../contracts/game-feedback";
import { portalTodayIso } from "./cabinet";

/** Asks the game, if it is there. Whatever goes wrong in it must not fail a write or a read. */
export function askGame<Answer>(ask: (game: GameFeedback) => Answer): Answer | undefined {
  try {
    return globalThis.TarkelGamificationLive && ask(globalThis.TarkelGamificationLive);
  } catch {
    return undefined;
  }
}

export function receiptSoundScope(): ReceiptSoundScope | undefined {
  return askGame((game) => game.captureReceiptSoundScope?.(portalTodayIso()));
}
