// The delegated events of the shell. A screen's own live in its area.
import { publish, requireBridge } from "../../../lib/publish";
import type { BridgeOf } from "../../../lib/dom/delegate";
import { createHiringSync } from "./hiring-sync";
import { bindShellEvents, SHELL_CALLS, type ShellEventsBridge } from "./shell";
import { bindWorkdayEvents, WORKDAY_CALLS } from "./workday";

/** The controller's functions that the bridge has to forward. */
const requiredDependencies = Object.freeze([
  ...new Set(
    [
      SHELL_CALLS,
      WORKDAY_CALLS,
    ].flat(),
  ),
]);

export type AppEventsBridge = ShellEventsBridge & BridgeOf<typeof requiredDependencies>;

/** Called once, before the profile is known. */
function bindEvents(bridge: AppEventsBridge): void {
  requireBridge("TarkelAppEvents", bridge);
  bindShellEvents(bridge);
  bindWorkdayEvents(bridge);
}

export const hiringSync = publish("TarkelHiringSync", createHiringSync());
export const appEvents = publish("TarkelAppEvents", { bindEvents, requiredDependencies });

declare global {
  var TarkelHiringSync: typeof hiringSync | undefined;
  var TarkelAppEvents: typeof appEvents | undefined;
}
