/*
 * Turns clicks inside `#homePage` into calls on the bridge, chosen by the `data-` mark of what was
 * clicked. The handlers share the one `state` object taken when the binding is made, and keep
 * there whether the limit menu and the alerts are open. Each flag is changed before the repaint is
 * asked for.
 */
import { type BridgeOf, delegate, marked } from "../../lib/dom/delegate";
import { closest } from "../../lib/dom/dom";
import { asRecord, asRecords } from "../../lib/parse";
import { openCityDay } from "../../lib/screen/open-city-day";

export const HOME_CALLS = [
  "getState",
  "selectCity",
  "openBusinessDate",
  "setHomebOnShiftLimit",
  "renderHomebOnShift",
  "renderHomebAlerts",
  "openHomebCityDrill",
] as const;

export function bindHomeEvents(bridge: BridgeOf<typeof HOME_CALLS>): void {
  const state = bridge.getState();

  function showLimitMenu(open: boolean): void {
    state._homebBestLimitOpen = open;
    bridge.renderHomebOnShift(asRecord(asRecord(state.myDay).team));
  }

  /** The click that closes the menu still does what it was aimed at. */
  function leaveLimitMenu(_page: HTMLElement, event: Event): false {
    if (state._homebBestLimitOpen && !closest(event, ".homeb-limit-wrap")) showLimitMenu(false);
    // False lets the later entries of the list have the same click, so a click on a city closes
    // the menu and opens the card.
    return false;
  }

  function foldAlerts(): void {
    state._homebAlertsOpen = !state._homebAlertsOpen;
    bridge.renderHomebAlerts(asRecords(asRecord(state.myDay).alerts));
    // Comes after the repaint, so that the icons are filled in the markup now on the page.
    const section = document.getElementById("homebAlerts");
    if (section) globalThis.TarkelIcons?.hydrate(section);
  }

  delegate("click", "#homePage", [
    marked("data-homeb-best-limit", (limit) => bridge.setHomebOnShiftLimit(limit)),
    marked("data-homeb-best-menu", () => showLimitMenu(!state._homebBestLimitOpen)),
    ["#homePage", leaveLimitMenu],
    marked("data-homeb-today-city", (city, { dataset }) => openCityDay(bridge, city, dataset.homebDate)),
    marked("data-homeb-alerts-toggle", foldAlerts),
    marked("data-homeb-city", (city) => city && bridge.openHomebCityDrill(city)),
  ]);
}
