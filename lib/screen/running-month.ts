import type { Host } from "../../contracts/host";
import { globals } from "../globals";

/**
 * The month of a screen that stays open for days. It shows July, and on 1 August it goes on to August by itself: else August's
 * money would be entered into July. It stays in July if the person has chosen that month, or is just at work in it.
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
