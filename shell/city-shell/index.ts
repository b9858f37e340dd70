import { cityFacts } from "../../lib/domain/city";
import { publish } from "../../lib/publish";
import type { CityShellBridge } from "./bridge";
import { createCityChange } from "./city-change";
import { createCityList } from "./city-list";
import { currentCity } from "./current-city";
import { closeCitySwitcher, closeSidebarCity, renderCitySwitcher, toggleCitySwitcher } from "./switcher";

/** The manager shell works in one city at a time. The list and the choice themselves live in the app's state. */
function bind(bridge: CityShellBridge) {
  if (typeof bridge?.getState !== "function" || typeof bridge.getElements !== "function") {
    throw new TypeError("TarkelCityShell.bind requires the shell bridge");
  }
  const state = bridge.getState();
  const facts = () => cityFacts(state.cities, currentCity(state));
  const change = createCityChange(bridge);

  return Object.freeze({
    currentCity: () => currentCity(state),
    currentCityTitle: () => facts().title,
    currentCityTz: () => facts().timezone,
    currentCityLocale: () => facts().locale,
    ...change,
    ...createCityList(bridge, change.setCurrentCity),
    renderCitySwitcher: () => renderCitySwitcher(bridge),
    toggleCitySwitcher: () => toggleCitySwitcher(bridge),
    closeCitySwitcher,
    closeSidebarCity,
  });
}

export const cityShell = publish("TarkelCityShell", { bind });

declare global {
  var TarkelCityShell: typeof cityShell | undefined;
}
