// Shows the record in the controls of the settings page. Any of them may be missing.

import type { CityRecord } from "../../contracts/city";
import type { RouteTable } from "../../contracts/route";
import { html } from "../../lib/dom/html";
import { paint } from "../../lib/dom/paint";
import { citiesInUse } from "../../lib/domain/cities-in-use";
import { asText } from "../../lib/parse";
import { currencyMode } from "../kit/currency-display";
import { i18n } from "../kit/i18n";
import { type ChoiceField, chosen, exitsAreGrouped, loadPrefs } from "./record";

/** The groups of buttons: the attribute that holds a button's value, and the field it sets. */
export const CHOICE_BUTTONS: readonly [attribute: string, field: ChoiceField | "currencyDisplay"][] = [
  ["data-look-theme", "theme"],
  ["data-look-mono-theme", "monoTheme"],
  ["data-look-density", "density"],
  ["data-look-font", "fontScale"],
  ["data-look-contrast", "contrast"],
  ["data-look-nav", "navDensity"],
  ["data-look-currency", "currencyDisplay"],
];

/**
 * Assigning the live property fires no change event, so showing a value here can't set off
 * onPaneChange and store it again.
 */
function setInput(id: string, properties: { checked: boolean } | { value: string }): void {
  const input = document.getElementById(id);
  if (input) Object.assign(input, properties);
}

export function markControls(): void {
  for (const [attribute, field] of CHOICE_BUTTONS) {
    // The currency is not a field of the record, so `chosen` has no answer for it.
    const value = field === "currencyDisplay" ? currencyMode() : chosen(field);
    for (const button of document.querySelectorAll(`[${attribute}]`)) {
      // `toggle` returns the state it leaves, so class and ARIA attribute can't disagree. With
      // density "compact" chosen, the button whose `data-look-density` is "compact" gets true and
      // its neighbours false.
      const isActive = button.classList.toggle("is-active", button.getAttribute(attribute) === value);
      button.setAttribute(button.matches("[role=radio]") ? "aria-checked" : "aria-pressed", String(isActive));
    }
  }
  setInput("lookMonoTheme", { value: chosen("monoTheme") });
  // An unset field counts as off here, while grouped exits on the next line count as on until
  // `false` is stored.
  setInput("lookLessMotion", { checked: loadPrefs().lessMotion === true });
  setInput("lookWorkdayGroupedExits", { checked: exitsAreGrouped() });
  setInput("lookHelpMode", { checked: document.body.classList.contains("help-mode") });
}

/** The list is short; a start screen outside it, chosen elsewhere, joins it instead of showing as none. */
export function showStartRoute(routes: RouteTable): void {
  const select = document.querySelector<HTMLSelectElement>("select#lookStartRoute");
  if (!select) return;
  const route = asText(loadPrefs().startRoute);
  // Own keys only: a stored name such as "constructor" would otherwise find an inherited member
  // and pass for a route.
  const entry = Object.hasOwn(routes, route) ? routes[route] : undefined;
  // The check against the present options also keeps a second call from adding the same route
  // twice.
  if (entry && ![...select.options].some(({ value }) => value === route)) select.add(new Option(entry.title, route));
  // Has to follow the add, because a select whose value matches no option is left with nothing
  // selected.
  select.value = entry ? route : "";
}

export function showPersonalChoices({ prefLanguage, prefDefaultCity }: PageElements, cities: CityRecord[]): void {
  const { language, defaultCity } = loadPrefs();
  if (prefLanguage) prefLanguage.value = i18n.normalizeLanguage(language);
  if (!prefDefaultCity) return;
  const options = citiesInUse(cities).map(
    ({ code, title }) => html`<option value="${code}" data-i18n-skip>${title || code}</option>`,
  );
  paint(prefDefaultCity, html`<option value="">— последний открытый —</option>${options}`);
  // Set after painting, which replaces the options. A stored code missing from `cities` becomes
  // "", the value of the option painted first.
  prefDefaultCity.value = cities.find(({ code }) => code === defaultCity)?.code ?? "";
}
