/*
 * Publishes `render`, which refreshes the switcher, the user and the clock, and calls `renderBeta`
 * only on `today`.
 */
import { expose, globals } from "../lib/globals";
import { state } from "./state";

function render(): void {
  globals.renderCitySwitcher();
  globals.updateSidebarUser();
  globals.updateClock();
  if (state.route === "today") globals.renderBeta();
}

expose({ render });
