/*
 * Gets the code a route needs before it opens, and answers with a boolean where the load itself
 * would reject. An entry known to the door settles the matter; only a route without one goes
 * through its list of files.
 */
import type { StillCurrent } from "../../contracts/globals/shell";
import { expose, globals } from "../../lib/globals";
import { isBuilt } from "../../lib/net/module-files";
import { door } from "../door";

/** The modules of the page that a route waits for. */
const ROUTE_MODULES: Readonly<Record<string, readonly string[]>> = {
  today: ["workday-screen", "workday-checks"],
  duels: ["workday-screen", "workday-checks"],
};

async function loadEverything(route: string): Promise<void> {
  const entry = door.entryOf(route);
  if (entry) return door.ensure(entry);
  // Files that are not built are skipped, and a route without a list passes at once. The rest load
  // in turn, and the first that gives nothing ends the loop.
  for (const file of (ROUTE_MODULES[route] ?? []).filter(isBuilt)) {
    if (!(await globalThis.TarkelBridgeRuntime?.loaderOf(file)?.load())) throw new Error(`${file} is missing`);
  }
}

async function ensureRouteModules(route: string, isWanted: StillCurrent = () => true): Promise<boolean> {
  try {
    await loadEverything(route);
    return true;
  } catch (error) {
    console.error(`[router] failed to load route module: ${route}`, error);
  }
  if (isWanted()) {
    const title = route === "today" ? globals.currentCityTitle() : (globals.ROUTES[route]?.title ?? route);
    globals.showToast(`Не удалось открыть раздел «${title}». Проверь соединение и повтори.`, "error");
  }
  return false;
}

expose({ ensureRouteModules });
