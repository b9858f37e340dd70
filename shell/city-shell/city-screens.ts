import type { CityScopedCaches } from "../../contracts/boards";
import type { AppState } from "../../contracts/state";
import { CITY_TITLED_ROUTES, cityFacts } from "../../lib/domain/city";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import type { CityShellBridge } from "./bridge";
import { currentCity } from "./current-city";

export function resetCityScopedCaches(bridge: CityShellBridge): void {
  const emptied: CityScopedCaches & Partial<AppState> = {
    shiftSlots: {},
    leadsSearch: "",
    inventorySearch: "",
    teamSearch: "",
    interviewsSearch: "",
  };
  Object.assign(bridge.getState(), emptied);
  bridge.resetListSearchInputs();
}

/** Starts the open screen's reads for the current city, without waiting for them. */
export function reloadCityScopedScreen(bridge: CityShellBridge): void {
  const state = bridge.getState();
  if (isHiringOnly(state.profile) && state.route !== "interviews" && state.route !== "leads") return;
  if (CITY_TITLED_ROUTES.includes(state.route)) {
    bridge.getElements().routeTitle?.replaceChildren(cityFacts(state.cities, currentCity(state)).title);
  }
  globalThis.TarkelAppRouter?.cityChanged();
}
