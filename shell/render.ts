/*
 * Lets one global call refresh the city switcher, user and clock.
 */
import { expose, globals } from "../lib/globals";

function render(): void {
  globals.renderCitySwitcher();
  globals.updateSidebarUser();
  globals.updateClock();
}

expose({ render });
