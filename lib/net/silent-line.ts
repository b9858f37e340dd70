// On a weak line a request gets no answer for a long time, and no failure either. The device's copy stands in meanwhile.
import { globals } from "../globals";

/** A person would not look at an empty screen for longer while the device has a copy. */
const PATIENCE_MS = 4000;
/** The start has already waited for the same line. */
const PATIENCE_AFTER_SILENT_START_MS = 1000;

export function copyPatienceMs(): number {
  return globals.state?.offlineStartup ? PATIENCE_AFTER_SILENT_START_MS : PATIENCE_MS;
}

const deviceOnly = new WeakSet<AbortSignal>();

/**
 * Requests with this signal leave no device: they fail at once, as without a network, and so get the kept copy. The
 * request that is still on its way stays the newest one, whose answer will be kept.
 */
export function deviceOnlySignal(): AbortSignal {
  return markDeviceOnly(new AbortController().signal);
}

export function markDeviceOnly(signal: AbortSignal): AbortSignal {
  deviceOnly.add(signal);
  return signal;
}

export function isDeviceOnly(signal: AbortSignal | null | undefined): boolean {
  return Boolean(signal && deviceOnly.has(signal));
}
