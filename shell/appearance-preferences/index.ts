import type { AppearancePrefs } from "../../contracts/appearance";
import type { Bridge } from "../../contracts/bridge";
import type { RouteTable } from "../../contracts/route";
import { closest } from "../../lib/dom/dom";
import { publish, requireBridge } from "../../lib/publish";
import { CHOICE_BUTTONS, markControls, showPersonalChoices, showStartRoute } from "./controls";
import {
  announceGrouping,
  applyDensityPref,
  applyLessMotionPref,
  applyMonochrome,
  applyTheme,
  themeInForce,
} from "./page-look";
import { loadPrefs, storeChange } from "./record";

type AppearanceBridge = Bridge<"getState" | "getElements" | "showToast" | "restartTour" | "toggleHelpMode"> & {
  getRoutes(): RouteTable;
};

/** What "Сбросить" forgets. Language, default city and the phone's tab bar stay. */
const LOOK_FIELDS = [
  "theme",
  "monoTheme",
  "density",
  "startRoute",
  "lessMotion",
  "fontScale",
  "contrast",
  "navDensity",
  "workdayGroupedExits",
  "currencyDisplay",
];

let bound: AppearanceBridge | undefined;

// The monochrome look belongs to some routes only, so the browser's colour and the toggle follow the route.
const routeWatch = new MutationObserver(() => applyTheme(bridge().getElements().themeToggle));

function bind(next: AppearanceBridge): typeof operations {
  bound = requireBridge("TarkelAppearancePreferences", next);
  routeWatch.observe(document.body, { attributeFilter: ["data-mono-route"] });
  return operations;
}

function bridge(): AppearanceBridge {
  if (!bound) throw new Error("TarkelAppearancePreferences bridge is not bound");
  return bound;
}

function applyThemePref(): void {
  applyTheme(bridge().getElements().themeToggle);
  markControls();
}

function setupPreferences(): void {
  showPersonalChoices(bridge().getElements(), bridge().getState().cities);
  showStartRoute(bridge().getRoutes());
  markControls();
}

function applyAll(): void {
  applyThemePref();
  applyDensityPref();
  applyLessMotionPref();
  setupPreferences();
}

function onPrefChange({ currencyDisplay, ...change }: AppearancePrefs): void {
  // The money unit stays in this browser: in the record it would travel to the account.
  if (currencyDisplay) globalThis.TarkelCurrencyDisplay?.setMode(currencyDisplay);
  if (Object.keys(change).length) storeChange(change);
  if ("language" in change) globalThis.TarkelI18n?.setLanguage(change.language);
  applyAll();
  if ("workdayGroupedExits" in change) announceGrouping();
}

function toggleTheme(): void {
  const { field, shade } = themeInForce();
  onPrefChange({ [field]: shade === "light" ? "dark" : "light" });
}

function resetLook(): void {
  storeChange(Object.fromEntries(LOOK_FIELDS.map((field) => [field, undefined])));
  globalThis.TarkelCurrencyDisplay?.setMode("rub");
  bridge().toggleHelpMode(false);
  applyAll();
  announceGrouping();
  bridge().showToast("Внешний вид сброшен", "success");
}

function onPaneClick(event: Event): void {
  const button = closest(event, "button");
  if (button?.id === "lookResetBtn") resetLook();
  if (button?.matches("#lookTourBtn, [data-tour-start]")) bridge().restartTour(button.dataset.tourStart ?? "");
  for (const [attribute, field] of CHOICE_BUTTONS) {
    if (button?.hasAttribute(attribute)) onPrefChange({ [field]: button.getAttribute(attribute) });
  }
}

function changeAndSay(change: AppearancePrefs, message: string): void {
  onPrefChange(change);
  bridge().showToast(message, "success");
}

function onPaneChange({ target }: Event): void {
  if (target instanceof HTMLSelectElement && target.id === "lookStartRoute") {
    changeAndSay({ startRoute: target.value }, "Стартовый экран сохранён");
  }
  if (!(target instanceof HTMLInputElement)) return;
  const { id, checked } = target;
  if (id === "lookHelpMode") bridge().toggleHelpMode(checked);
  if (id === "lookLessMotion") {
    changeAndSay({ lessMotion: checked }, checked ? "Анимации сведены к минимуму" : "Анимации включены");
  }
  if (id === "lookWorkdayGroupedExits") {
    changeAndSay({ workdayGroupedExits: checked }, checked ? "Выходы сгруппированы" : "Общий список выходов включён");
  }
}

function bindLookPane(): void {
  const pane = document.querySelector<HTMLElement>('[data-settings-pane="look"]');
  setupPreferences();
  if (!pane || pane.dataset.lookWired) return;
  pane.dataset.lookWired = "1";
  pane.addEventListener("click", onPaneClick);
  pane.addEventListener("change", onPaneChange);
}

function wireOnce(control: HTMLElement | undefined, type: string, listener: () => void): void {
  if (!control || control.dataset.prefWired) return;
  control.dataset.prefWired = "1";
  control.addEventListener(type, listener);
}

function bindPreferenceControls(): void {
  const { themeToggle, prefLanguage, prefDefaultCity } = bridge().getElements();
  wireOnce(themeToggle, "click", toggleTheme);
  wireOnce(prefLanguage, "change", () => onPrefChange({ language: prefLanguage?.value || "ru" }));
  wireOnce(prefDefaultCity, "change", () => onPrefChange({ defaultCity: prefDefaultCity?.value ?? "" }));
}

addEventListener(
  "tarkel-user-prefs-hydrated",
  () => {
    if (bound) applyAll();
    else applyMonochrome();
    announceGrouping();
  },
  true,
);
addEventListener("tarkel-language-change", markControls, true);
addEventListener("tarkel-currency-change", markControls, true);

const operations = Object.freeze({
  loadPrefs,
  applyDensityPref,
  applyThemePref,
  toggleTheme,
  setupPreferences,
  onPrefChange,
  applyLessMotionPref,
  bindLookPane,
  bindPreferenceControls,
});

export const appearancePreferences = publish("TarkelAppearancePreferences", { bind, ...operations });

declare global {
  var TarkelAppearancePreferences: typeof appearancePreferences | undefined;
}
