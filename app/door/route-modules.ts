import type { StillCurrent } from "../../contracts/globals/shell";
import { expose, globals } from "../../lib/globals";
import { door } from "./index";

async function ensureRouteModules(route: string, isWanted: StillCurrent = () => true): Promise<boolean> {
  try {
    const entry = door.entryOf(route);
    if (entry) await door.ensure(entry);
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
