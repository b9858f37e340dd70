import { cityFacts } from "../../lib/domain/city";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { ROUTES } from "../routing/routes";
import type { CityShellBridge } from "./bridge";
import { currentCity } from "./current-city";

/** Starts the open screen's reads for the current city, without waiting for them. */
export function reloadCityScopedScreen(bridge: CityShellBridge): void {
  const state = bridge.getState();
  const entry = ROUTES[state.route];
  if (isHiringOnly(state.profile) && !entry?.isHiring) return;
  if (entry?.isCityTitled) {
    bridge.getElements().routeTitle?.replaceChildren(cityFacts(state.cities, currentCity(state)).title);
  }
  globalThis.TarkelAppRouter?.cityChanged();
}
