import { warnOnFailure } from "../../lib/async";
import { findInSight } from "../../lib/dom/in-sight";
import type { RouterBridge } from "./router-bridge";

/** Two routes on one page share its blocks, under the name of the page's own route. */
function sweepLayout(bridge: RouterBridge, route: string): void {
  const page = bridge.ROUTES[route]?.page ?? route;
  const own = page in bridge.ROUTES ? page : route;
  // A navigation that no click made would otherwise leave another screen's block editor open.
  for (const [key, layout] of Object.entries(bridge.TAB_LAYOUTS)) if (key !== own) layout.rail?.reset();
  bridge.layoutSweep(own);
}

/** Closes the column and block editors that the last route left open. */
export function sweepLayouts(bridge: RouterBridge, route: string): void {
  // The editor is fetched by its first call, so only a page with such a table makes one.
  if (findInSight("table[data-coledit]").length)
    warnOnFailure("[router] table columns sweep failed", bridge.sweepTableColumns);
  warnOnFailure("[router] layout sweep failed", () => sweepLayout(bridge, route));
}
