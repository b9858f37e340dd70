import { isNarrowScreen } from "../../lib/dom/dom";

/** How often the live refresh looks, and how long a screen may go without a reload when nothing seems to change. */

/** Changes to these routes' data move the server's cursor; the others reload by the clock alone. */
export const CURSOR_ROUTES: readonly string[] = [
  "today",
  "duels",
  "home",
  "finance",
  "finance-ad",
  "summary",
  "dir",
  "regional",
  "analysis",
  "leaderboard",
  "history",
  "integrity",
  "tasks",
  "posts",
  "payroll",
  "inventory",
  "equipment",
  "approvals",
  "points",
  "staff",
  "shifts",
];

/** Their cursor moves with every check of every city, and their full read is heavy: a move only asks for a probe. */
export const PROBED_ROUTES: readonly string[] = ["dir", "integrity"];
export const PROBE_GAP_MS = 5000;

const MINUTE_ROUTES = [...PROBED_ROUTES, "summary", "analysis", "staff", "points", "leaderboard"];

export function liveRouteFallbackMs(route: string): number {
  if (MINUTE_ROUTES.includes(route)) return 60_000;
  if (route === "shifts") return 15_000;
  return route === "settings" ? 10_000 : 3500;
}

export function liveSyncIntervalMs(): number {
  const { saveData, effectiveType = "" } = navigator.connection ?? {};
  if (saveData || /(^|-)2g$/.test(effectiveType)) return 8000;
  return isNarrowScreen() ? 5000 : 1200;
}
