/*
 * Builds one frozen object of city functions around a shell bridge and publishes the `bind` that
 * makes it. The getters compute their answer from the bridge's state at each call, while changing,
 * listing, reloading and the switcher are handed the bridge itself.
 */
import { cityColor, cityDot, cityFacts } from "../../../lib/domain/city";
import { publish } from "../../../lib/publish";
import type { CityShellBridge } from "./bridge";
import { createCityChange } from "./city-change";
import { createCityList } from "./city-list";
import { reloadCityScopedScreen, resetCityScopedCaches } from "./city-screens";
import { currentCity, listScopeCity } from "./current-city";
import { closeCitySwitcher, closeSidebarCity, renderCitySwitcher, toggleCitySwitcher } from "./switcher";

/** The manager shell works in one city at a time. The list and the choice themselves live in the app's state. */
function bind(bridge: CityShellBridge) {
  // Fails at binding, also for a missing bridge, instead of at the first call of a getter.
  if (typeof bridge?.getState !== "function" || typeof bridge.getElements !== "function") {
    throw new TypeError("TarkelCityShell.bind requires the shell bridge");
  }
  // Taken once, so the getters follow changes made inside this object but would miss a state
  // object put in its place.
  const state = bridge.getState();
  const facts = () => cityFacts(state.cities, currentCity(state));
  // Made before the list, which needs its `setCurrentCity`.
  const change = createCityChange(bridge);

  return Object.freeze({
    currentCity: () => currentCity(state),
    listScopeCity: () => listScopeCity(state),
    currentCityTitle: () => facts().title,
    currentCityTz: () => facts().timezone,
    currentCityLocale: () => facts().locale,
    cityColor,
    cityDot,
    ...change,
    ...createCityList(bridge, change.setCurrentCity),
    resetCityScopedCaches: () => resetCityScopedCaches(bridge),
    reloadCityScopedScreen: () => reloadCityScopedScreen(bridge),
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
