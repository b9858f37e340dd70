import type { BlockRail, BlockRailConfig, SplitPane, SplitResizerConfig, TabLayout } from "../layout";

declare global {
  interface Globals {
    makeBlockRail<Data>(config: BlockRailConfig<Data>): BlockRail<Data>;
    makeSplitResizer(config: SplitResizerConfig): SplitPane;
    registerTab(route: string, layout: TabLayout): void;
    /** Renders and wires the route's rail and divider; never throws. */
    layoutSweep(route: string): void;
    /** Call it when the viewport crosses 1,180 px. */
    ensureRailToggles(): void;
  }
}
