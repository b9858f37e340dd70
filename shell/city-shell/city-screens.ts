import { isHiringOnly } from "../../lib/domain/hiring-only";
import { ROUTES } from "../routing/routes";
import { visits } from "../routing/visits";
import { elements, state } from "../state";
import { currentCityTitle } from "./current-city";

/** Starts the open screen's reads for the current city, without waiting for them. */
export function reloadCityScopedScreen(): void {
  const entry = ROUTES[state.route];
  if (isHiringOnly(state.profile) && !entry?.isHiring) return;
  if (entry?.isCityTitled) {
    elements.routeTitle?.replaceChildren(currentCityTitle());
  }
  visits.cityChanged();
}
