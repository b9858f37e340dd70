/*
 * Works out which city a route shows and a key for everything chosen on it, and offers both as
 * globals. The key includes the city, so a change of either gives a new key.
 */
import { expose, globals } from "../../lib/globals";
import { accessFacts, state } from "../state";

function liveRouteCity(route: string): string {
  // An empty string from the screen counts as its answer; only undefined goes on to the routes
  // below.
  const own = globalThis.TarkelAppRouter?.openScreen()?.liveCity?.();
  if (own !== undefined) return own;
  if (["summary", "analysis", "staff", "points"].includes(route)) return state.summaryCity;
  if (["today", "duels", "finance", "finance-ad"].includes(route)) return globals.currentCity();
  if (route === "leaderboard") return state.lb?.city ?? "";
  return route === "shifts" ? state.shiftCity || globals.currentCity() : "";
}

/** A route stays the same while its city, month or tab changes; an older answer must not paint the newer choice. */
function liveRouteScopeKey(route: string): string {
  const selection = [
    liveRouteCity(route),
    state.date,
    state.summaryMonth,
    state.dirMonth,
    state._ajSeg,
    state.shiftCity,
    state.shiftWeekStart,
    state.payrollMonth,
    state.lb?.city,
    state.lb?.period,
    state.dirView,
    state.analysisMonth,
    state.approvalsView,
    globalThis.TarkelAppRouter?.openScreen()?.selection?.(),
  ];
  // Unset choices become empty strings, so null and undefined give the same key and every choice
  // keeps its place.
  return JSON.stringify([route, ...accessFacts(), ...selection.map((choice) => choice ?? "")]);
}

expose({ liveRouteCity, liveRouteScopeKey });
