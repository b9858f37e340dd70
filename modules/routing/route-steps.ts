import type { AppState } from "../../contracts/state";
import { warnOnFailure } from "../../lib/async";
import type { RouterBridge } from "./router-bridge";

/** What each route starts when it opens, and what it stops when another one does. */

export interface Navigation {
  bridge: RouterBridge;
  route: string;
  epoch: number;
  /** Counts a read among the route's first loads: the live refresh and the restored scroll wait for them. */
  track<Load>(load: Load): Load;
}

const show = (id: string) => document.getElementById(id)?.removeAttribute("hidden");

export function dayBoardMayShow(state: Pick<AppState, "rangeMode">): boolean {
  return state.rangeMode !== true;
}

/** A painted day always holds a card or its empty state; anything else was painted before the screen was bound. */
function recoverCardWorkday({ bridge, epoch }: Navigation): void {
  if (bridge.routeRenderEpoch !== epoch || !dayBoardMayShow(bridge.state)) return;
  bridge.state.todayBeta = true;
  show("betaBoard");
  const list = document.getElementById("betaList");
  if (list && (!list.childElementCount || list.querySelector("[data-workday-cold-start]"))) {
    warnOnFailure("[workday] cold-start recovery failed", bridge.loadWorkDay);
  }
}

function openWorkday(navigation: Navigation): void {
  const { bridge, track } = navigation;
  if (bridge.state.rangeMode) track(bridge.loadWorkRange());
  Promise.allSettled([track(bridge.loadWorkDay())]).then(() => recoverCardWorkday(navigation));
  bridge.ensureDirectory();
  bridge.setupBandEditor();
  bridge.applyBandPrefs();
}

function openArena({ bridge }: Navigation): void {
  show("workdayDuelSelector");
  show("workdayDuelsPage");
  warnOnFailure("[duels] workspace load failed", () => bridge.loadDuelsWorkspace({ force: false }));
  bridge.ensureDirectory();
}

const ON_OPEN: Readonly<Record<string, (navigation: Navigation) => unknown>> = {
  today: openWorkday,
  duels: openArena,
};

const ON_EVERY_OTHER_ROUTE: Readonly<Record<string, (bridge: RouterBridge) => unknown>> = {
  today: (bridge) => bridge.state.rangeMode && bridge.exitRangeMode(),
};

const SHARED_LAYOUTS: Readonly<Record<string, string>> = { equipment: "inventory", "finance-ad": "finance" };

function sweepLayout({ bridge, route }: Navigation): void {
  const own = SHARED_LAYOUTS[route] ?? route;
  // A navigation that no click made would otherwise leave another screen's block editor open.
  for (const [key, layout] of Object.entries(bridge.TAB_LAYOUTS)) if (key !== own) layout.rail?.reset();
  bridge.layoutSweep(own);
}

export function runRouteSteps(navigation: Navigation): void {
  const { bridge, route } = navigation;
  for (const [owner, stop] of Object.entries(ON_EVERY_OTHER_ROUTE)) if (owner !== route) stop(bridge);
  warnOnFailure("[router] table columns sweep failed", bridge.sweepTableColumns);
  warnOnFailure("[router] layout sweep failed", () => sweepLayout(navigation));
  if (!bridge.screenOf(route)) ON_OPEN[route]?.(navigation);
}
