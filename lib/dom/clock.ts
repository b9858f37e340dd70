import { cityWallClock } from "../domain/dates";
import { DEFAULT_CITY } from "../settings";

/** "14.07" and "09:05" in the given zone; a missing or refused zone counts as the default city's. */
export function cityClock(timeZone: string | undefined, now?: Date): { day: string; time: string } {
  try {
    const { date, time } = cityWallClock(timeZone || DEFAULT_CITY.timezone, now);
    return { day: `${date.slice(8)}.${date.slice(5, 7)}`, time };
  } catch {
    return cityClock(DEFAULT_CITY.timezone, now);
  }
}

/** Sticky headers sit under the top bar, whose height changes when it wraps. */
export function publishTopbarHeight(): void {
  const height = Math.round(document.querySelector(".topbar")?.getBoundingClientRect().height ?? 0);
  const root = document.documentElement;
  // Setting it restyles the whole page, and the style sheet's own guess is usually right.
  const isKnown = getComputedStyle(root).getPropertyValue("--topbar-h").trim() === `${height}px`;
  if (height > 0 && !isKnown) root.style.setProperty("--topbar-h", `${height}px`);
}
