/*
 * Keeps one layout for each route and applies it on a sweep: rail, divider, then toggles. A route
 * without a registered layout is passed over, and registering it again replaces the earlier one.
 */
import type { TabLayout } from "../../contracts/layout";
import { expose } from "../../lib/globals";
import { makeBlockRail } from "./block-rail";
import { ensureRailToggles } from "./rail-toggles";
import { makeSplitResizer } from "./split-pane";

/** By route. */
const tabLayouts: Record<string, TabLayout> = {};

function registerTab(route: string, layout: TabLayout): void {
  tabLayouts[route] = layout;
}

/** A personal layout never breaks the screen that it stands on. */
function layoutSweep(route: string): void {
  const layout = tabLayouts[route];
  if (!layout) return;
  try {
    layout.rail?.render(layout.getData?.());
    // Runs on every sweep; `setup` itself sees to it that nothing is wired twice.
    layout.rail?.setup();
    layout.split?.apply();
    layout.split?.setup();
    ensureRailToggles();
  } catch (error) {
    console.warn(`[layout] the sweep of ${route} failed`, error);
  }
}

expose({ makeBlockRail, makeSplitResizer, registerTab, layoutSweep, ensureRailToggles });
