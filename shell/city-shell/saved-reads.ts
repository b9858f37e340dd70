import { globals } from "../../lib/globals";

/** A copy is shown, and a reply kept, only for the screen and the choice in it that asked for them. */
export const screenOfRead = () => `${globals.routeRenderEpoch} ${globals.liveRouteScopeKey()}`;

/**
 * Gives the device's saved reads their owner and keeps this start-up for one without a network. Only when the cities
 * or the cabinet's mode are known: bound earlier, the owner would change during every start and erase the copies.
 */
export function bindSavedReads(): void {
  const { state } = globals;
  if (!state.portalMode && !state.cities.length) return;
  void globalThis.TarkelOfflineReads?.bind({ state, getEpoch: screenOfRead }).rememberIdentity();
}
