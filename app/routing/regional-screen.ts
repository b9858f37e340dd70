/*
 * Binds the regional screen to a frozen bridge of app actions once its global is found, and keeps
 * the result in `screen`. The same `bound` serves as the loader's `take`, so what the loader hands
 * out is the bound screen, not the raw module.
 */
import type { RegionalScreen } from "../../contracts/planned-modules";
import { isIsoDate } from "../../lib/domain/dates";
import { expose, globals } from "../../lib/globals";
import { isBuilt } from "../../lib/net/module-files";
import { forward } from "../blocks/bridge";
import { lateScript } from "./late-script";

const FILE = "regional-screen";

/**
 * The city comes first, then the day, then the hash, so the route opens on data already switched.
 * A `false` from the city or a refused day leaves the hash alone. A date that is malformed or
 * meant for another route is ignored.
 */
async function openCity(code: string, route = "summary", businessDate = ""): Promise<boolean> {
  if ((await globals.setCurrentCity(code)) === false) return false;
  if (route === "today" && isIsoDate(businessDate) && !(await globals.openBusinessDate(businessDate))) return false;
  location.hash = route;
  return true;
}

const bridge = Object.freeze({
  ...forward("escapeHtml", "openInventoryReport"),
  openReceipts: (options: object) => globals.openFinanceReceipts?.(options),
  openCity,
  navigate(route: string) {
    location.hash = route;
  },
  createTask: (preset: object = {}) => Reflect.get(globalThis, "TarkelTasksBridge")?.openCreateWith?.(preset),
  danger: forward("askDangerAction").askDangerAction,
  toast: forward("showToast").showToast,
});

let screen: RegionalScreen | undefined;

function bound(): RegionalScreen | undefined {
  screen ??= globalThis.TarkelRegionalScreen?.bind?.(bridge);
  return screen;
}

const loadRegionalScreenModule = lateScript({
  file: FILE,
  take: bound,
  timeoutMs: 8000,
  failures: {
    error: "Не удалось загрузить экран Рег",
    timeout: "Превышено время загрузки экрана Рег",
    unusable: "Модуль Рег загрузился без публичного API",
  },
});

async function loadRegional(options: object = {}): Promise<unknown> {
  // With no bound screen and no built file the answer is undefined, not a rejection.
  return bound() || isBuilt(FILE) ? (await loadRegionalScreenModule()).load(options) : undefined;
}

expose({ loadRegionalScreenModule, loadRegional, regionalScreenApi: () => bound() ?? null });
