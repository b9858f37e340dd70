import { warnOnFailure } from "../../lib/async";
import { findInSight } from "../../lib/dom/in-sight";
import type { RouterBridge } from "./router-bridge";

const SHARED_LAYOUTS: Readonly<Record<string, string>> = { equipment: "inventory", "finance-ad": "finance" };

function sweepLayout(bridge: RouterBridge, route: string): void {
  const own = SHARED_LAYOUTS[route] ?? route;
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
