import { globals } from "../../../lib/globals";
import { state } from "../page";

/** The longest that a busy page puts off fetching the banner. */
const IDLE_WAIT_MS = 1500;

/** A place whose banner is there or on its way. */
const taken = new WeakSet<Element>();

async function handOver(place: HTMLElement): Promise<void> {
  const duelsOfDay = () => ({ photo: state.workdayDuels, city: state.workdayCityDuels });
  if (await globals.showWorkdayDuels(place, duelsOfDay)) return;
  taken.delete(place);
  place.hidden = true;
}

/** The banner is the arena's code. It is fetched only for a day with a live duel, and after the cards are drawn. */
export function paintDuelBanner(): void {
  const place = document.getElementById("workdayDuelBanner");
  if (!place) return;
  if (taken.has(place)) {
    globals.repaintWorkdayDuels();
    return;
  }
  const duels = [...state.workdayDuels, ...state.workdayCityDuels];
  const lines = duels.filter(({ status }) => status === "pending" || status === "active").length;
  if (!lines) return;
  // Its room is kept from the first paint, so that no card moves under a finger; but not anew after a failed fetch.
  if (!place.style.getPropertyValue("--lines")) place.hidden = false;
  place.style.setProperty("--lines", String(lines));
  taken.add(place);
  if (typeof requestIdleCallback === "function") requestIdleCallback(() => handOver(place), { timeout: IDLE_WAIT_MS });
  else setTimeout(() => handOver(place), IDLE_WAIT_MS);
}
