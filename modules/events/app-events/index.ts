// The delegated events of the manager interface, one file per screen.
import { publish, requireBridge } from "../../../lib/publish";
import { createHiringSync } from "./hiring-sync";
import { bindShellEvents, type ShellEventsBridge } from "./shell";
import { bindWorkdayEvents, type WorkdayEventsBridge } from "./workday";

export type AppEventsBridge = ShellEventsBridge & WorkdayEventsBridge;

/** Called once, before the profile is known. */
function bindEvents(bridge: AppEventsBridge): void {
  requireBridge("TarkelAppEvents", bridge);
  bindShellEvents(bridge);
  bindWorkdayEvents(bridge);
}

export const hiringSync = publish("TarkelHiringSync", createHiringSync());
export const appEvents = publish("TarkelAppEvents", { bindEvents });

declare global {
  var TarkelHiringSync: typeof hiringSync | undefined;
  var TarkelAppEvents: typeof appEvents | undefined;
}
