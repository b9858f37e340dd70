/*
 * Takes choices made in the settings pane or the shell's own controls, stores them and brings the
 * page into line. A preference change passes through onPrefChange, which splits off the currency,
 * writes the rest to the record and runs applyAll. The appliers read the record anew, so storing
 * has to come first; a reset keeps the same order. Importing the module already attaches the
 * print, hydration, language and currency listeners, while the pane and the shell's controls wait
 * for their bind functions.
 */
import type { AppearancePrefs } from "../../contracts/appearance";
import { closest } from "../../lib/dom/dom";
import { expose } from "../../lib/globals";
import { setCurrencyMode } from "../kit/currency-display";
import { i18n } from "../kit/i18n";
import { restartTour, toggleHelpMode } from "../onboarding-tour";
import { ROUTES } from "../routing/routes";
import { elements, state } from "../state";
import { showToast } from "../toast/toast";
import { CHOICE_BUTTONS, markControls, showPersonalChoices, showStartRoute } from "./controls";
import {
  announceGrouping,
  applyDensityPref,
  applyLessMotionPref,
  applyPaperTheme,
  applyTheme,
  restyleLeftScreens,
  themeInForce,
} from "./page-look";
import { storeChange } from "./record";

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

// The monochrome look belongs to some routes only, so the browser's colour and the toggle follow the route.
new MutationObserver(() => applyTheme(elements.themeToggle)).observe(document.body, {
  attributeFilter: ["data-mono-route"],
});

addEventListener("beforeprint", applyPaperTheme);
// Printing changed only attributes of the root element, never the record, so the theme can be
// worked out again from what is stored.
addEventListener("afterprint", () => applyTheme(elements.themeToggle));

export function applyThemePref(): void {
  applyTheme(elements.themeToggle);
  markControls();
}

function setupPreferences(): void {
  showPersonalChoices(elements, state.cities);
  showStartRoute(ROUTES);
  markControls();
}

function applyAll(): void {
  applyThemePref();
  applyDensityPref();
  applyLessMotionPref();
  // Not awaited: the marker it puts on the root goes away after the next paint, and the controls
  // needn't wait for that.
  void restyleLeftScreens();
  setupPreferences();
}

function onPrefChange({ currencyDisplay, ...change }: AppearancePrefs): void {
  // The money unit stays in this browser: in the record it would travel to the account.
  if (currencyDisplay) setCurrencyMode(currencyDisplay);
  // A change of the currency alone leaves `change` empty, and then the record is not written.
  if (Object.keys(change).length) storeChange(change);
  if ("language" in change) i18n.setLanguage(change.language);
  applyAll();
  // `in` asks whether the field was named, not whether it is true: switching the grouping off has
  // to be announced too. The announcement reads the record, so it follows the store.
  if ("workdayGroupedExits" in change) announceGrouping();
}

function toggleTheme(): void {
  const { field, shade } = themeInForce();
  // Flips the field that rules the open screen. On a monochrome route with `monoTheme` "dark" this
  // stores "light" there and leaves `theme` alone.
  onPrefChange({ [field]: shade === "light" ? "dark" : "light" });
}

function resetLook(): void {
  // The `undefined` values are spread over the loaded record and hide what was stored, so `chosen`
  // falls back to each first choice, such as "comfortable" for density.
  storeChange(Object.fromEntries(LOOK_FIELDS.map((field) => [field, undefined])));
  setCurrencyMode("rub");
  // Help mode is a class on the body, outside the record, so it has to be ended separately.
  toggleHelpMode(false);
  applyAll();
  announceGrouping();
  showToast("Внешний вид сброшен", "success");
}

function onPaneClick(event: Event): void {
  const button = closest(event, "button");
  if (button?.id === "lookResetBtn") resetLook();
  if (button?.matches("#lookTourBtn, [data-tour-start]")) restartTour(button.dataset.tourStart ?? "");
  for (const [attribute, field] of CHOICE_BUTTONS) {
    // The value comes from the attribute that markControls compares, so the button clicked is the
    // one marked afterwards.
    if (button?.hasAttribute(attribute)) onPrefChange({ [field]: button.getAttribute(attribute) });
  }
}

function changeAndSay(change: AppearancePrefs, message: string): void {
  onPrefChange(change);
  showToast(message, "success");
}

function onPaneChange({ target }: Event): void {
  if (target instanceof HTMLSelectElement && target.id === "lookStartRoute") {
    changeAndSay({ startRoute: target.value }, "Стартовый экран сохранён");
  }
  // A select ends here; the ids below belong to checkboxes.
  if (!(target instanceof HTMLInputElement)) return;
  const { id, checked } = target;
  if (id === "lookHelpMode") toggleHelpMode(checked);
  if (id === "lookLessMotion") {
    changeAndSay({ lessMotion: checked }, checked ? "Анимации сведены к минимуму" : "Анимации включены");
  }
  if (id === "lookWorkdayGroupedExits") {
    changeAndSay({ workdayGroupedExits: checked }, checked ? "Выходы сгруппированы" : "Общий список выходов включён");
  }
}

function bindLookPane(): void {
  const pane = document.querySelector<HTMLElement>('[data-settings-pane="look"]');
  // Runs at every call, even for a pane that is already wired, so that reopening shows current
  // values.
  setupPreferences();
  if (!pane || pane.dataset.lookWired) return;
  // The mark sits on the element itself: a pane rendered anew has none and gets its listeners.
  pane.dataset.lookWired = "1";
  pane.addEventListener("click", onPaneClick);
  pane.addEventListener("change", onPaneChange);
}

function wireOnce(control: HTMLElement | undefined, type: string, listener: () => void): void {
  // One mark per control, whatever the event type: a second call for the same control adds
  // nothing, even with another type.
  if (!control || control.dataset.prefWired) return;
  control.dataset.prefWired = "1";
  control.addEventListener(type, listener);
}

export function bindPreferenceControls(): void {
  const { themeToggle, prefLanguage, prefDefaultCity } = elements;
  wireOnce(themeToggle, "click", toggleTheme);
  wireOnce(prefLanguage, "change", () => onPrefChange({ language: prefLanguage?.value || "ru" }));
  wireOnce(prefDefaultCity, "change", () => onPrefChange({ defaultCity: prefDefaultCity?.value ?? "" }));
}

// Capturing on the window hears the event even when it is dispatched on a node and doesn't bubble.
addEventListener(
  "tarkel-user-prefs-hydrated",
  () => {
    applyAll();
    announceGrouping();
  },
  true,
);
addEventListener("tarkel-language-change", markControls, true);
addEventListener("tarkel-currency-change", markControls, true);

expose({ setupPreferences, bindLookPane, bindPreferenceControls });
