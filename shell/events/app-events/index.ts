// The delegated events of the shell. A screen's own live in its area.

import type { BridgeOf } from "../../../lib/dom/delegate";
import { publish, requireBridge } from "../../../lib/publish";
import { createHiringSync } from "./hiring-sync";
import { bindShellEvents, SHELL_CALLS, type ShellEventsBridge } from "./shell";

/** The controller's functions that the bridge has to forward. */
const requiredDependencies = Object.freeze(SHELL_CALLS);

export type AppEventsBridge = ShellEventsBridge & BridgeOf<typeof requiredDependencies>;

/** Called once, before the profile is known. */
function bindEvents(bridge: AppEventsBridge): void {
  requireBridge("TarkelAppEvents", bridge);
  bindShellEvents(bridge);
}

const hiringSync = publish("TarkelHiringSync", createHiringSync());
const appEvents = publish("TarkelAppEvents", { bindEvents, requiredDependencies });

declare global {
  var TarkelHiringSync: typeof hiringSync | undefined;
  var TarkelAppEvents: typeof appEvents | undefined;
}
