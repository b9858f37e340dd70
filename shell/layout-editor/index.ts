import type { TabLayout } from "../../contracts/layout";
import { publish, requireBridge } from "../../lib/publish";
import { makeBlockRail } from "./block-rail";
import { ensureRailToggles } from "./rail-toggles";
import { makeSplitResizer } from "./split-pane";

interface LayoutBridge {
  getTabLayouts(): Record<string, TabLayout>;
}

let bridge: LayoutBridge;

function registerTab(route: string, layout: TabLayout): void {
  bridge.getTabLayouts()[route] = layout;
}

/** A personal layout never breaks the screen that it stands on. */
function layoutSweep(route: string): void {
  const layout = bridge.getTabLayouts()[route];
  if (!layout) return;
  try {
    layout.rail?.render(layout.getData?.());
    layout.rail?.setup();
    layout.split?.apply();
    layout.split?.setup();
    ensureRailToggles();
  } catch (error) {
    console.warn(`[layout] the sweep of ${route} failed`, error);
  }
}

const operations = Object.freeze({ makeBlockRail, makeSplitResizer, registerTab, layoutSweep, ensureRailToggles });

function bind(next: LayoutBridge): typeof operations {
  bridge = requireBridge("TarkelLayoutEditor", next);
  return operations;
}

export const layoutEditor = publish("TarkelLayoutEditor", { bind });

declare global {
  var TarkelLayoutEditor: typeof layoutEditor | undefined;
}
