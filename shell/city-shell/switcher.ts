/*
 * Draws the current city and the choice of cities in the top bar and the sidebar, and opens and
 * closes both menus. `renderCitySwitcher` reads `state` and paints everything in one go, so it has
 * to run again after the cities or the choice change.
 */
import type { CityRecord } from "../../contracts/city";
import type { Html } from "../../contracts/html";
import { setMenuOpen } from "../../lib/dom/dom";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint, paintText } from "../../lib/dom/paint";
import { dayAndMonth } from "../../lib/domain/calendar";
import { cityDot, cityFacts } from "../../lib/domain/city";
import { keepCityOfTab } from "../../lib/domain/first-city";
import { globals } from "../../lib/globals";
import { showPageTitle } from "../routing/page-title";
import { updateSidebarUser } from "../sidebar/sidebar-user";
import { state } from "../state";
import { currentCity } from "./current-city";

const byId = (id: string) => document.getElementById(id);

/**
 * Only an explicit false marks a city as archived; a record without `is_active` counts as open. A
 * city without a title shows its code.
 */
function cityName({ code, title, is_active }: Pick<CityRecord, "code" | "title" | "is_active">): Html {
  const archived = is_active === false && html` <small class="note">архив</small>`;
  return html`${cityDot(code)}<span class="city-name" data-i18n-skip>${title || code}</span>${archived}`;
}

function option(city: CityRecord, isCurrent: boolean): Html {
  const { code, lent_until } = city;
  const lent = lent_until && html` <small class="note">дан до ${dayAndMonth(lent_until)}</small>`;
  return html`<button type="button" role="option" class="city-switcher-option${isCurrent && " active"}"
    data-city="${code}" aria-selected="${String(isCurrent)}"${isCurrent && html` aria-current="true"`}
    >${cityName(city)}${lent}${isCurrent && icon("check")}</button>`;
}

export function closeSidebarCity(): void {
  setMenuOpen("sidebarCityMenu", "sidebarCityButton", false);
}

export function closeCitySwitcher(): void {
  setMenuOpen("citySwitcherMenu", "citySwitcherButton", false);
}

/**
 * Draws the menu before it opens, so that the options are current. Without a menu on the page
 * `opens` is false.
 */
export function toggleCitySwitcher(): void {
  const opens = Boolean(byId("citySwitcherMenu")?.hidden);
  if (opens) renderCitySwitcher();
  setMenuOpen("citySwitcherMenu", "citySwitcherButton", opens);
}

/** Both switchers: the top bar's and the one at the sidebar's foot. The city that they name is the tab's from then on. */
export function renderCitySwitcher(): void {
  const switcher = byId("citySwitcher");
  if (!switcher) return;
  // Without cities the switcher hides and the function stops, so the tab's city is not recorded
  // from an empty list.
  switcher.hidden = !state.cities.length;
  if (switcher.hidden) return;

  const code = currentCity();
  keepCityOfTab(state.profile, code);
  const { title } = cityFacts(state.cities, code);
  showPageTitle();
  // The current city may be missing from the list, for instance the default one, and then has no
  // archive mark.
  const known = state.cities.find((city) => city.code === code);
  paint(byId("citySwitcherLabel"), cityName({ code, title, is_active: known?.is_active }));
  updateSidebarUser();
  paintText(byId("mobileActionCity"), title);

  const options = html`${state.cities.map((city) => option(city, city.code === code))}`;
  paint(byId("citySwitcherMenu"), options);
  paint(byId("sidebarCityMenu"), options);

  // With a single city there is nothing to choose: the caret goes, and a sidebar menu still open
  // from a longer list is closed.
  const offersChoice = state.cities.length > 1;
  byId("sidebarCityCaret")?.toggleAttribute("hidden", !offersChoice);
  byId("sidebarCityButton")?.classList.toggle("is-switch", offersChoice);
  if (!offersChoice) closeSidebarCity();
  globals.syncCurrentCityCountryHints();
}
