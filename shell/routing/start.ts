/*
 * Imports the routing modules for their side effects and starts the title watcher.
 */
import "./android-shortcuts";
import "./day-plan-bridge";
import "./nav-badges";
import "./router";
import "./shipment-reads";
import { watchTopbarTitle } from "./topbar-title";

export function startRouting(): void {
  watchTopbarTitle();
}
