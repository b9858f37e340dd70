/*
 * Gets a route's code in place before its screen opens and reduces the outcome to a boolean. The
 * entry is loaded through the door; an error is logged here and, if it still matters, told in a
 * toast.
 */
import type { StillCurrent } from "../../contracts/globals/shell";
import { isBooting } from "../../lib/dom/first-frame";
import { currentCityTitle } from "../../shell/city-shell/current-city";
import { ROUTES } from "../../shell/routing/routes";
import { state } from "../../shell/state";
import { showToast } from "../../shell/toast/toast";
import { wayOnAfter } from "./door";
import { door } from "./index";

/** Never rejects. A failure is shown to the person unless `isWanted` says that they have moved on. */
export async function ensureRouteModules(route: string, isWanted: StillCurrent): Promise<boolean> {
  try {
    const entry = door.entryOf(route);
    const firstReads = door.firstReads(route);
    // Sent before the entry is awaited, so that the reads can be under way while the code loads.
    if (firstReads.length && !isBooting() && !state.offlineStartup) globalThis.TarkelEdgeRoute?.readAhead(firstReads);
    // A route without an entry has nothing to wait for and counts as ready.
    if (entry) await door.ensure(entry);
    return true;
  } catch (error) {
    console.error(`[router] failed to load route module: ${route}`, error);
    if (isWanted()) {
      const title = route === "today" ? currentCityTitle() : (ROUTES[route]?.title ?? route);
      showToast(`Не удалось открыть раздел «${title}». ${wayOnAfter(error)}`, "error");
    }
    return false;
  }
}
