/*
 * Imports the routing modules for their side effects, and on `startRouting` starts the route
 * assets before the attendance and title watchers.
 */
import "./android-shortcuts";
import "./day-plan-bridge";
import "./galleries-screen";
import "./hiring-screen";
import "./nav-badges";
import "./overview";
import "./regional-screen";
import "./router";
import "./shipment-reads";
import { watchHiringAttendance } from "./hiring-attendance";
import { startRouteAssets } from "./route-modules";
import { watchTopbarTitle } from "./topbar-title";

export function startRouting(): void {
  startRouteAssets();
  watchHiringAttendance();
  watchTopbarTitle();
}
