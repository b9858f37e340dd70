// Only the points map needs the map library, so nothing is fetched until it asks.
import { versioned } from "../../lib/net/module-files";

interface Asset {
  url: string;
  integrity: string;
}

declare const __MAP_ASSETS__: string;

const ASSETS: Record<"style" | "library" | "heat", Asset> = JSON.parse(__MAP_ASSETS__);

/**
 * Resolves to false instead of rejecting, whether the file fails, comes too late or loads without
 * being usable.
 */
function loadAsset({ url, integrity }: Asset, isUsable = () => true): Promise<boolean> {
  return new Promise((resolve) => {
    const element = url.endsWith(".css")
      ? Object.assign(document.createElement("link"), { rel: "stylesheet", href: versioned(url) })
      : Object.assign(document.createElement("script"), { async: true, src: versioned(url) });
    // A file that is silent for 8 seconds counts as failed. A load event after that calls settle
    // again without effect, as a promise settles only once.
    const timer = setTimeout(settle, 8000, false);

    function settle(loaded: boolean): void {
      clearTimeout(timer);
      if (!loaded) element.remove();
      resolve(loaded);
    }

    // Set before the element enters the page: that starts the download, and the integrity has to
    // be known by then.
    Object.assign(element, { integrity, crossOrigin: "anonymous", referrerPolicy: "no-referrer" });
    element.addEventListener("load", () => settle(isUsable()));
    element.addEventListener("error", () => settle(false));
    document.head.append(element);
  });
}

async function loadMap(): Promise<boolean> {
  // A script can load and still leave no map factory behind, so the load event alone is not
  // enough.
  const hasMapFactory = () => typeof Reflect.get(globalThis, "L")?.map === "function";
  const loaded = await Promise.all([loadAsset(ASSETS.style), loadAsset(ASSETS.library, hasMapFactory)]);
  if (loaded.includes(false)) return false;
  // The plain map is usable without the heat layer.
  await loadAsset(ASSETS.heat);
  globalThis.TarkelMapAssetsLoaded = true;
  return true;
}

globalThis.TarkelEnsureMapAssets = () => {
  // Whoever asks during a load, or after one that succeeded, gets the same promise, so the files
  // are not requested again.
  globalThis.TarkelMapAssetsReady ??= loadMap()
    .catch(() => false)
    .then((loaded) => {
      // The next map tries again: the network may be back by then.
      if (!loaded) globalThis.TarkelMapAssetsReady = undefined;
      return loaded;
    });
  return globalThis.TarkelMapAssetsReady;
};

declare global {
  var TarkelEnsureMapAssets: () => Promise<boolean>;
  var TarkelMapAssetsReady: Promise<boolean> | undefined;
  var TarkelMapAssetsLoaded: boolean | undefined;
}
