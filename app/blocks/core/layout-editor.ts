import type { BlockRail, BlockRailConfig, SplitPane, SplitResizerConfig, TabLayout } from "../../../contracts/layout";
import { forward } from "../../../lib/bridge";
import { expose } from "../../../lib/globals";
import { exposeFacades, linkModule } from "../link";

/** Gives the real object once the engine is there, making it at that moment and only once. */
function onceAvailable<Made>(make: () => Made | undefined): () => Made | undefined {
  let made: Made | undefined;
  return () => {
    made ??= make();
    return made;
  };
}

/** Nothing that a screen asks of the engine before it is bound is lost, and nothing waits for it. */
export function startLayoutEditor(): void {
  const layouts: Record<string, TabLayout> = {};
  const pendingSweeps = new Set<string>();
  const bridge = { ...forward("escapeHtml"), getTabLayouts: () => layouts };
  const engine = linkModule({
    name: "TarkelLayoutEditor",
    file: "layout-editor",
    bridge,
    afterBind(module) {
      for (const route of pendingSweeps) setTimeout(() => module.layoutSweep(route));
      pendingSweeps.clear();
    },
  });

  function makeBlockRail<Data>(config: BlockRailConfig<Data>): BlockRail<Data> {
    const rail = onceAvailable(() => engine.bound()?.makeBlockRail(config));
    return { render: (data) => rail()?.render(data), setup: () => rail()?.setup(), reset: () => rail()?.reset() };
  }

  function makeSplitResizer(config: SplitResizerConfig): SplitPane {
    const pane = onceAvailable(() => engine.bound()?.makeSplitResizer(config));
    return { apply: () => pane()?.apply(), setup: () => pane()?.setup() };
  }

  expose({ TAB_LAYOUTS: layouts });
  exposeFacades("layout-editor", {
    makeBlockRail,
    makeSplitResizer,
    ...engine.answers({
      registerTab: (route, layout) => {
        layouts[route] = layout;
      },
      layoutSweep: (route) => {
        pendingSweeps.add(route);
      },
      ensureRailToggles: () => {},
    }),
  });
}
