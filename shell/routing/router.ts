import { expose, globals } from "../../lib/globals";
import { globalView } from "../global-view";
import { state } from "../state";
import { showRouteFrame } from "./route-frame";
import { FURTHER_DEPENDENCIES, REQUIRED_DEPENDENCIES, type RouterBridge } from "./router-bridge";
import { ROUTES } from "./routes";

function createAppRouterBridge(): RouterBridge {
  return globalView([...REQUIRED_DEPENDENCIES, ...FURTHER_DEPENDENCIES]);
}

function router(): typeof TarkelAppRouter {
  if (!globalThis.TarkelAppRouter) console.warn("[router] the router module is unavailable");
  return globalThis.TarkelAppRouter;
}

async function applyRoute(): ReturnType<Globals["applyRoute"]> {
  const result = await router()?.applyRoute(createAppRouterBridge());
  globals.syncHiringAttendanceService({ reuseFresh: true });
  globals.safelyRunTarkelMotion((motion) => motion.onRouteSettled(state.route));
  return result;
}

expose({
  ROUTES,
  createAppRouterBridge,
  applyRoute,
  seedRouteFromStorage: () => router()?.seedRouteFromStorage(createAppRouterBridge()),
  showRouteFrame(route) {
    const entry = ROUTES[route];
    if (entry) showRouteFrame(createAppRouterBridge(), route, entry);
  },
});

declare global {
  interface Globals {
    createAppRouterBridge(): RouterBridge;
  }
}
