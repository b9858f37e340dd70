import { warnOnFailure } from "../../lib/async";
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

/** The person goes on with other cities: what waits for one of them may leave now, or no more. */
export function renewOfflineWork(): void {
  bindSavedReads();
  warnOnFailure("[cities] the outbox was not told of the new cities", async () => {
    await globalThis.TarkelPWA?.rememberActor();
    await globalThis.TarkelPWA?.flushQueue();
  });
}
