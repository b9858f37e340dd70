// One answer to "what is on screen now", for everybody who asks whether a late reply still belongs there.
import { expose, globals } from "../lib/globals";
import { accessFacts, state } from "./state";

/** Who looks, and at which screen, city and business date. */
const placeFacts = () => [...accessFacts(), state.route, state.summaryCity, state.date];

/**
 * The same for one stay on a screen, whatever is chosen there meanwhile: whoever has changed the tab still hears how their
 * save ended.
 */
export const stayKey = () => JSON.stringify([globals.routeRenderEpoch, placeFacts()]);

/** The same while the same data is on screen. What the person may choose there, each screen says itself. */
export function liveRouteScopeKey(): string {
  const screen = globalThis.TarkelAppRouter?.openScreen();
  const choice = screen ? [screen.liveCity?.(), screen.selection?.()] : globalThis.TarkelPortalShell?.selection();
  return JSON.stringify([placeFacts(), choice]);
}

expose({ liveRouteScopeKey });
