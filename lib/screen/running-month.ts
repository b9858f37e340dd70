import type { Host } from "../../contracts/host";
import { globals } from "../globals";

/**
 * The month of a screen that stays open for days: one that nobody has chosen goes on with the running one, or the new month's
 * money would be entered into the old one. Under somebody at work it stays, and with what they have begun.
 *
 *   const running = createRunningMonth(host);
 *   month = running.follow(month, hasText());                  // at an opening
 *   month = running.follow(month, hasText() || undefined);     // at a quiet reload
 */
export function createRunningMonth({ city }: Pick<Host, "city">) {
  const now = () => city.businessDate().slice(0, 7);
  let running = "";
  let seenAt = 0;
  return {
    now,
    follow(shown: string, isAtWork = globals.isAtWorkSince(seenAt)): string {
      seenAt = Date.now();
      const isChosen = shown !== "" && shown !== running;
      if (isAtWork && !isChosen) return shown;
      running = now();
      return isChosen ? shown : running;
    },
  };
}
