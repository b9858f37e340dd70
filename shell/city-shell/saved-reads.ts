import { screenOfRead } from "../on-screen";
import { state } from "../state";

/**
 * Gives the device's saved reads their owner and keeps this start-up for one without a network. Only when the cities
 * or the cabinet's mode are known: bound earlier, the owner would change during every start and erase the copies.
 */
export function bindSavedReads(): void {
  if (!state.portalMode && !state.cities.length) return;
  void globalThis.TarkelOfflineReads?.bind({ state, getEpoch: screenOfRead }).rememberIdentity();
}
