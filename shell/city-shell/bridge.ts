import type { Bridge } from "../../contracts/bridge";

export const CITY_SHELL_CALLS = [
  "getState",
  "getElements",
  "getDocument",
  "storage",
  "fetchWithTimeout",
  "readJsonSafe",
  "escapeHtml",
  "showToast",
  "updateClock",
  "updateSidebarUser",
  "refreshNavBadges",
  "applyRoute",
  "syncCurrentCityCountryHints",
  "hydrateSalaryRates",
  "syncBusinessDateToCityTz",
  "loadPrefs",
  "ensureDirectory",
] as const;

export interface CityShellBridge extends Bridge<(typeof CITY_SHELL_CALLS)[number]> {
  fetch(url: string, init?: RequestInit): Promise<Response>;
  /** The live refresh then reads the profile again, and reloads the page if the rights have changed. */
  recheckAccess?(): void;
  /** The list came late or has other cities now. Called before anything is read under it. */
  citiesChanged?(): void;
}
