import { HIRING_ROUTES, isHiringOnly } from "../../lib/domain/hiring-only";
import { asText } from "../../lib/parse";
import { readStored } from "../../lib/storage";
import { loadPrefs } from "../appearance-preferences/record";
import { rightsOf } from "../screen-access/rights";
import { state } from "../state";
import { ROUTES } from "./routes";

/** Which route opens: for a fragment, and at a start without one. */

export const LAST_ROUTE_KEY = "tkr_route";

/** Names under which older versions stored the last route. */
const RENAMED = new Map([
  ["analysis-beta", "analysis"],
  ["cash-pace", "analysis"],
  ["tasks-beta", "tasks"],
]);

export function mayOpen(route: string): boolean {
  if (!Object.hasOwn(ROUTES, route)) return false;
  if (isHiringOnly(state.profile)) return HIRING_ROUTES.includes(route);
  const right = ROUTES[route]?.right;
  return right === undefined || rightsOf(state.profile)[right];
}

export function routeNamedBy(fragment: string): string {
  const name = fragment.replace(/^#|(-beta)?(\?.*)?$/g, "");
  return Object.keys(ROUTES).find((route) => ROUTES[route]?.views?.includes(name)) ?? name;
}

/** The route that opens for the fragment, and the fragment that the address should then show. */
export function chooseRoute(fragment: string): { route: string; fragment: string } {
  const named = routeNamedBy(fragment);
  const wanted = named === "goals" ? "team" : named;
  const fallback = isHiringOnly(state.profile) ? "recruiting" : "summary";
  const route = mayOpen(wanted) ? wanted : fallback;
  return { route, fragment: route === named ? fragment : `#${route}` };
}

/** Changes the address without a new history entry and without a `hashchange`. */
export function replaceFragment(fragment: string): void {
  history.replaceState(history.state, "", fragment);
}

export function seedRouteFromStorage(): void {
  if (state.portalMode) return;
  if (isHiringOnly(state.profile)) {
    if (!HIRING_ROUTES.includes(location.hash.slice(1))) replaceFragment("#recruiting");
    return;
  }
  if (location.hash) return;

  const preferred = asText(loadPrefs().startRoute).trim();
  // A new day's work begins with the expenses, not with the advertising.
  const last = readStored(LAST_ROUTE_KEY)?.replace("finance-ad", "finance") ?? "";
  const candidate = Object.hasOwn(ROUTES, preferred) ? preferred : last;
  const route = RENAMED.get(candidate) ?? candidate;
  if (!mayOpen(route)) return;
  replaceFragment(candidate === "cash-pace" ? "#analysis?tab=cash-pace" : `#${route}`);
}
