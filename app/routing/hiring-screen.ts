/*
 * Loads the style and the core side by side, asks for the screen script only when both are there,
 * and then hands the screen its callbacks. Each asset gets a second try straight after a failure,
 * and a second failure rejects the caller's promise.
 */
import { expose, globals } from "../../lib/globals";
import { versioned } from "../../lib/net/module-files";
import { state } from "../state";
import { lateScript } from "./late-script";

/** The new hiring screen: a style sheet, its core, and then the screen that stands on the core. */

const ASSET_LIMIT_MS = 12_000;

const SCRIPT_RULES = {
  timeoutMs: ASSET_LIMIT_MS,
  failures: {
    error: "Не удалось загрузить модуль Найма",
    timeout: "Превышено время загрузки модуля Найма",
    unusable: "Модуль Найма не зарегистрировался",
  },
};

const loadCore = lateScript({ ...SCRIPT_RULES, file: "hiring-v2-core", take: () => globalThis.TarkelHiringV2Core });

const loadScreen = lateScript({
  ...SCRIPT_RULES,
  file: "hiring-v2",
  marker: "hiring-v2-screen",
  // An object without `activate` counts as not there, so a half-registered module is never
  // configured.
  take: () => (globalThis.TarkelHiringV2?.activate ? globalThis.TarkelHiringV2 : undefined),
});

function loadStyle(): Promise<unknown> {
  return globals.loadRouteStyle(versioned("/assets/styles-hiring-v2.css"), ASSET_LIMIT_MS).catch((cause) => {
    throw new Error("Не удалось загрузить стили Найма", { cause });
  });
}

function twice<Asset>(load: () => Promise<Asset>): Promise<Asset> {
  // The second call makes a new request, because `lateScript` forgets its shared attempt once that
  // has settled.
  return load().catch(load);
}

async function ensureHiringV2Module(): Promise<true> {
  await Promise.all([twice(loadStyle), twice(loadCore)]);
  const screen = await twice(loadScreen);
  // This runs on each call, also when both scripts were already present, so `configure` has to
  // bear repetition.
  screen.configure?.({
    getCity: globals.currentCity,
    getCityTitle: globals.currentCityTitle,
    getCityTimezone: globals.currentCityTz,
    getCities: () => state.cities.map(({ code, title }) => ({ code, title })),
    request: globals.fetchScoped,
    readJsonSafe: globals.readJsonSafe,
    toast: globals.showToast,
    confirm: globals.askConfirm,
    createIcons: () => globalThis.TarkelIcons?.hydrate(document.body),
  });
  return true;
}

expose({ ensureHiringV2Module });
