/*
 * Connects the router module to the app: its operations become globals, and each call hands it a
 * newly built bridge. The module is looked up at every call, so a missing one costs a console
 * warning and an undefined result, not an exception. Applying a route also sets off the attendance
 * sync and the motion hook.
 */
import { formatBusinessDate } from "../../lib/domain/dates";
import { expose, globals } from "../../lib/globals";
import { formatDuration } from "../../lib/text";
import { FURTHER_DEPENDENCIES, REQUIRED_DEPENDENCIES, type RouterBridge } from "../../modules/routing/router-bridge";
import { ROUTES } from "../../modules/routing/routes";
import { globalView } from "../global-view";
import { state } from "../state";

const FAB_ACTIONS: Globals["FAB_ACTIONS"] = Object.freeze({
  today() {
    // A period hides the cards, and the new one with them.
    if (state.rangeMode) globals.exitRangeMode();
    globals.addRow();
  },
  interviews: () => globals.openInterviewDialog?.(),
  leads: () => globals.openLeadDialog?.(),
  // Equipment opens from the inventory route only if the beta is on and its equipment segment is
  // chosen; otherwise the inventory dialog opens.
  inventory: () =>
    state.inventoryBeta && state.invSegment === "equipment"
      ? globals.openEquipmentDialog?.()
      : globals.openInventoryDialog?.(),
  equipment: () => globals.openEquipmentDialog?.(),
  finance: () => globals.openExpenseDialog?.("expense"),
  "finance-ad": () => globals.openExpenseDialog?.("ad"),
  dir: () => globals.dirbAddMenu?.(),
});

/** Leaving the points analysis must not load the analysis just to take down a map that it never drew. */
function whenAnalysisIsBound(operation: string): () => unknown {
  // The lookup happens when the router runs the operation, not when the bridge is built, so an
  // analysis bound in between is still found.
  return () => Reflect.get(globalThis, "ANALYTICS_API")?.[operation]?.();
}

function createAppRouterBridge(): RouterBridge {
  return globalView([...REQUIRED_DEPENDENCIES, ...FURTHER_DEPENDENCIES], {
    formatBusinessDate,
    formatDuration,
    destroyPointsBetaMap: whenAnalysisIsBound("destroyPointsBetaMap"),
    destroyPointsMap: whenAnalysisIsBound("destroyPointsMap"),
  });
}

function router(): typeof TarkelAppRouter {
  if (!globalThis.TarkelAppRouter) console.warn("[router] the router module is unavailable");
  return globalThis.TarkelAppRouter;
}

/**
 * Both follow-ups wait for the router, so they see the route it settled on; if it rejects, neither
 * runs.
 */
async function applyRoute(): ReturnType<Globals["applyRoute"]> {
  const result = await router()?.applyRoute(createAppRouterBridge());
  // Not awaited, so that a slow load of the attendance service does not hold the route back.
  globals.syncHiringAttendanceService({ reuseFresh: true });
  globals.safelyRunTarkelMotion((motion) => motion.onRouteSettled(state.route));
  return result;
}

expose({
  ROUTES,
  FAB_ACTIONS,
  createAppRouterBridge,
  applyRoute,
  seedRouteFromStorage: () => router()?.seedRouteFromStorage(createAppRouterBridge()),
  updateContextFab: (route) => router()?.updateContextFab(createAppRouterBridge(), route),
  renderOverview: (route) => router()?.renderOverview(createAppRouterBridge(), route),
});

declare global {
  interface Globals {
    createAppRouterBridge(): RouterBridge;
  }
}
