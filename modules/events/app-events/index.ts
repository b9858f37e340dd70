// The delegated events of the manager interface, one file per screen.
import { publish, requireBridge } from "../../../lib/publish";
import { ANALYSIS_CALLS, bindAnalysisEvents } from "./analysis";
import { bindCityEvents, CITY_CALLS } from "./cities";
import type { BridgeOf } from "./delegate";
import { bindDirectorEvents, DIRECTOR_CALLS } from "./director";
import { bindHiringEvents, HIRING_CALLS } from "./hiring";
import { createHiringSync } from "./hiring-sync";
import { bindHomeEvents, HOME_CALLS } from "./home";
import { bindShellEvents, SHELL_CALLS, type ShellEventsBridge } from "./shell";
import { bindSummaryEvents, SUMMARY_CALLS } from "./summary";
import { bindTeamEvents, TEAM_CALLS } from "./team";
import { bindWorkdayEvents, WORKDAY_CALLS } from "./workday";

/** The controller's functions that the bridge has to forward. */
const requiredDependencies = Object.freeze([
  ...new Set(
    [
      SHELL_CALLS,
      WORKDAY_CALLS,
      SUMMARY_CALLS,
      HOME_CALLS,
      DIRECTOR_CALLS,
      HIRING_CALLS,
      TEAM_CALLS,
      ANALYSIS_CALLS,
      CITY_CALLS,
    ].flat(),
  ),
]);

export type AppEventsBridge = ShellEventsBridge & BridgeOf<typeof requiredDependencies>;

/** Called once, before the profile is known. */
function bindEvents(bridge: AppEventsBridge): void {
  requireBridge("TarkelAppEvents", bridge);
  bindShellEvents(bridge);
  bindWorkdayEvents(bridge);
  bindSummaryEvents(bridge);
  bindHomeEvents(bridge);
  bindDirectorEvents(bridge);
  bindHiringEvents(bridge);
  bindTeamEvents(bridge);
  bindAnalysisEvents(bridge);
  bindCityEvents(bridge);
}

export const hiringSync = publish("TarkelHiringSync", createHiringSync());
export const appEvents = publish("TarkelAppEvents", { bindEvents, requiredDependencies });

declare global {
  var TarkelHiringSync: typeof hiringSync | undefined;
  var TarkelAppEvents: typeof appEvents | undefined;
}
