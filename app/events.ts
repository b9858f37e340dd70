import { expose, globals } from "../lib/globals";
import { forward } from "./blocks/bridge";

function bindEvents(): void {
  if (!globalThis.TarkelAppEvents) throw new Error("[events] the app events module did not load");
  globalThis.TarkelAppEvents.bindEvents({
    ...forward("getState", "applyRoute", "updateContextFab", "setCurrentCity"),
    ...forward("renderCitySwitcher", "toggleCitySwitcher", "closeCitySwitcher", "closeSidebarCity"),
    ...forward("openBusinessDate", "renderBeta", "renderBetaView", "handleRouteAction", "handleTableClick"),
    ...forward("handleChecksBoardClick", "changeAddonIssue", "openAddonCorrection", "openEmpCardForRow"),
    contextAction: (route) => globals.FAB_ACTIONS[route]?.(),
  });
}

expose({ bindEvents });
