/*
 * Fetches the style sheets and script modules that a route needs, looked up by route name in two
 * tables. Both kinds of load go through `shared`, which keeps one running promise for each key, so
 * callers that overlap do not start the same load twice. The outcomes differ: a sheet that fails
 * rejects the whole ensureRouteStyles call, whereas a module that does not turn up is warned about
 * in the console and comes back as null.
 */
import { loadScript } from "../../lib/net/load-script";
import { isBuilt, versioned } from "../../lib/net/module-files";
import { publish } from "../../lib/publish";

/** The style sheets and small modules that the page does not carry. Whatever fails leaves nothing behind. */

interface LeafModule {
  globalName: string;
  file: string;
  /**
   * The functions that must be present on the global before the module counts as loaded.
   */
  exports: readonly string[];
}

const STYLE_LIMIT_MS = 8000;
const STYLE_MARKER = "data-tarkel-route-style";

const ROUTE_STYLE_SOURCES: Readonly<Record<string, readonly string[]>> = {
  regional: ["styles-regional-analysis"],
  analysis: ["styles-regional-analysis"],
  points: ["styles-regional-analysis"],
  staff: ["styles-regional-analysis"],
  galleries: ["styles-galleries"],
  chats: ["styles-team-chat"],
};

const ROUTE_LEAF_MODULES: Readonly<Record<string, LeafModule>> = {
  tasks: {
    globalName: "TarkelTasksWorkspace",
    file: "tasks-workspace",
    exports: ["activate", "sync", "syncRules", "clearBulk", "revealCreated"],
  },
  settings: { globalName: "TarkelGamificationAdmin", file: "gamification-admin", exports: ["setupGamifAdmin"] },
};

function requestSheet(address: string, limitMs: number): Promise<HTMLLinkElement> {
  const found = document.querySelector<HTMLLinkElement>(`link[${STYLE_MARKER}][href="${CSS.escape(address)}"]`);
  // A link that already has its sheet is finished and will send no further load event, so waiting
  // for one would end only at the timeout.
  if (found?.sheet) return Promise.resolve(found);
  // A marked link without a sheet is reused: listeners are added to it, and it is not appended a
  // second time.
  const link = found ?? Object.assign(document.createElement("link"), { rel: "stylesheet", href: address });
  link.setAttribute(STYLE_MARKER, "1");
  return new Promise((resolve, reject) => {
    const listeners = new AbortController();
    // When time runs out the sheet is looked at once more: if it is there, the load counts as done
    // even though its event was not seen.
    const timer = setTimeout(() => settle(Boolean(link.sheet), "Таймаут загрузки стилей"), limitMs);

    function settle(loaded: boolean, failure = "Не удалось загрузить стили"): void {
      clearTimeout(timer);
      listeners.abort();
      // A failed link is taken out so that the next request makes a new one instead of waiting on
      // this one.
      if (!loaded) link.remove();
      if (loaded) resolve(link);
      else reject(new Error(`${failure} ${address}`));
    }

    link.addEventListener("load", () => settle(Boolean(link.sheet)), { signal: listeners.signal });
    // The browser gives a link that failed an empty sheet, so the event has to decide.
    link.addEventListener("error", () => settle(false), { signal: listeners.signal });
    if (!found) document.head.append(link);
  });
}

function completeModule({ globalName, exports }: LeafModule): object | undefined {
  const module = Reflect.get(globalThis, globalName);
  // A global with just some of the functions is treated as missing, so a half-filled module is not
  // handed out.
  return exports.every((name) => typeof module?.[name] === "function") ? module : undefined;
}

async function requestLeaf(leaf: LeafModule): Promise<object | null> {
  const module = await loadScript({ file: leaf.file, ordered: false, take: () => completeModule(leaf) });
  if (!module) console.warn(`Не удалось загрузить модуль ${leaf.globalName}`);
  return module ?? null;
}

/** Callers that ask while a load runs share it; once it has settled, the next one starts afresh. */
function shared<Result>(loads: Map<string, Promise<Result>>, key: string, start: () => Promise<Result>) {
  // The entry is removed on success and on failure alike. The callback of `finally` runs later
  // than the line below, so a load that settles at once is still stored first and removed
  // afterwards.
  const load = loads.get(key) ?? start().finally(() => loads.delete(key));
  loads.set(key, load);
  return load;
}

function create() {
  const sheets = new Map<string, Promise<HTMLLinkElement>>();
  const leaves = new Map<string, Promise<object | null>>();

  // The address alone is the key, so a caller who joins a running load gets the time limit of the
  // one who started it.
  function loadRouteStyle(address: string, limitMs = STYLE_LIMIT_MS): Promise<HTMLLinkElement> {
    return shared(sheets, address, () => requestSheet(address, limitMs));
  }

  async function ensureRouteStyles(route: string): Promise<void> {
    const names = ROUTE_STYLE_SOURCES[route] ?? [];
    await Promise.all(names.map((name) => loadRouteStyle(versioned(`/assets/${name}.css`))));
  }

  /** `true` for a route that needs none, null when the module could not be had. */
  async function ensureRouteLeafModule(route: string): Promise<object | true | null> {
    const leaf = ROUTE_LEAF_MODULES[route];
    if (!leaf) return true;
    // A module already present is returned without a load. If its file is not built, the answer is
    // `true`, the same as for a route that needs none; only a built file is requested.
    return completeModule(leaf) ?? (!isBuilt(leaf.file) || shared(leaves, route, () => requestLeaf(leaf)));
  }

  return Object.freeze({ loadRouteStyle, ensureRouteStyles, ensureRouteLeafModule });
}

export const routeAssets = publish("TarkelRouteAssets", { create });

declare global {
  var TarkelRouteAssets: typeof routeAssets | undefined;
}
