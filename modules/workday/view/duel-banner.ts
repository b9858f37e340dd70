import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { workdayScope } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { readStored, writeStored } from "../../../lib/storage";
import { host, state } from "../page";
import { whenIdle } from "./idle";
import { dayIsKnown, workdayReadPresentation } from "./reads";

/** The city and date that were last on screen, and how many live duels they had. */
const LAST_DAY_KEY = "tk:workday-duels";

/** A place whose banner is there or on its way. */
const taken = new WeakSet<Element>();

async function handOver(place: HTMLElement): Promise<void> {
  const duelsOfDay = () => ({ photo: state.workdayDuels, city: state.workdayCityDuels });
  if (await globals.showWorkdayDuels(place, duelsOfDay)) return;
  taken.delete(place);
  place.hidden = true;
}

function countLiveDuels(): number {
  const duels = [...state.workdayDuels, ...state.workdayCityDuels];
  return duels.filter(({ status }) => /^\s*(pending|active|)\s*$/i.test(asText(status))).length;
}

/** A day that is drawn from its draft keeps the room of its last visit until the server names its duels. */
function linesFor(live: number): number {
  const day = `${workdayScope(host.city.code(), state.date)}=`;
  const last = readStored(LAST_DAY_KEY) ?? "";
  if (dayIsKnown() && last !== day + live) writeStored(LAST_DAY_KEY, day + live);
  const isAwaited = !live && !dayIsKnown() && workdayReadPresentation().state === "pending";
  return isAwaited && last.startsWith(day) ? Number(last.slice(day.length)) : live;
}

/** The banner is the arena's code. It is fetched only for a day with a live duel, and after the cards are drawn. */
export function paintDuelBanner(): void {
  const place = document.getElementById("workdayDuelBanner");
  if (!place) return;
  const live = countLiveDuels();
  const lines = linesFor(live);
  if (taken.has(place)) {
    globals.repaintWorkdayDuels();
    return;
  }
  // Its room is kept from the first paint, so that no card moves under a finger; but not anew after a failed fetch.
  if (place.style.getPropertyValue("--lines") !== String(lines)) place.hidden = !lines;
  place.style.setProperty("--lines", String(lines));
  patch(place, lines ? skeletonHtml(lines + 1) : html``);
  if (!live) return;
  taken.add(place);
  whenIdle(() => void handOver(place));
}
