import { currentCityTitle } from "../city-shell/current-city";
import { state } from "../state";
import { ROUTES } from "./routes";

/** By it a tab, the history and whoever hears the page tell one screen from another. */
export function showPageTitle(route = state.route): void {
  const { title, eyebrow } = ROUTES[route] ?? {};
  // The workday's own title is its city's.
  const screen = route === "today" ? eyebrow : title;
  const city = state.cities.length > 0 && currentCityTitle();
  document.title = `${[screen, city].filter(Boolean).join(" · ")} — Tarkel Operations`;
}
