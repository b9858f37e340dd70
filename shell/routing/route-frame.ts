import type { RouteEntry } from "../../contracts/route";
import { closest } from "../../lib/dom/dom";
import { focusWhole } from "../../lib/dom/hold-place";
import { findAroundScreens, screenPages } from "../../lib/dom/in-sight";
import { currentCityTitle } from "../city-shell/current-city";
import { isReadOnly } from "../observer-mode";
import { elements } from "../state";
import { showPageTitle } from "./page-title";
import { ROUTES } from "./routes";

/** What a route changes around its screen: the visible page, the menus and the top bar. */

const MENU_LINKS = ".nav-item[data-route], .tabbar-item[data-route]";

let isChosenByKey = false;
/** A phone's menu closes at the press, and takes the focus from its link before a slow screen is there. */
function hearChoice(event: Event): void {
  isChosenByKey = closest(event, MENU_LINKS)?.matches(":focus-visible") === true;
}
document.addEventListener("click", hearChoice, { capture: true });

/** Who waits for a slow screen may have gone on to something else. */
function isFocusFree(page: HTMLElement): boolean {
  const { activeElement } = document;
  return !activeElement || activeElement.contains(page) || Boolean(activeElement.closest(".sidebar, .bottom-tabbar"));
}

function markMenuLinks(route: string, { menu: standIn = route }: RouteEntry): void {
  const links = findAroundScreens(MENU_LINKS);
  const routeOf = (link: HTMLElement) => link.dataset.route?.replace(/-beta$/, "");
  const inTabBar = (link: HTMLElement) => link.classList.contains("tabbar-item");
  for (const menu of [links.filter(inTabBar), links.filter((link) => !inTabBar(link))]) {
    const hasOwnEntry = menu.some((link) => routeOf(link) === route && !link.hidden);
    const lit = hasOwnEntry ? route : standIn;
    for (const link of menu) {
      if (link.classList.toggle("active", routeOf(link) === lit)) link.setAttribute("aria-current", "page");
      else link.removeAttribute("aria-current");
    }
  }
}

/** The workday keeps the date in its own toolbar, the arena in the top bar. */
function placeDateControl(route: string, { isDated }: RouteEntry): void {
  const control = elements.businessDate?.closest("label");
  if (!control) return;
  control.hidden = !isDated;
  const place = document.querySelector(route === "today" ? "#workdayDateSlot" : ".topbar-actions");
  if (!place || control.parentElement === place) return;
  if (elements.saveState?.parentElement === place) elements.saveState.before(control);
  else place.prepend(control);
}

/** Titles, menus and page of a route. */
export function showRouteFrame(route: string): void {
  const entry = ROUTES[route];
  if (!entry) return;
  for (const page of screenPages()) {
    const isLeft = page.dataset.routePage !== entry.page;
    page.hidden = isLeft;
    // It keeps its box, by which a screen reader would still list it among the page's regions.
    page.ariaHidden = isLeft ? "true" : null;
    if (!isLeft && isChosenByKey && isFocusFree(page)) focusWhole(page);
  }
  isChosenByKey = false;
  document.body.dataset.monoRoute = route;
  markMenuLinks(route, entry);

  const { routeTitle, routeEyebrow, saveState } = elements;
  routeTitle?.replaceChildren(entry.isCityTitled ? currentCityTitle() : entry.title);
  routeEyebrow?.replaceChildren(route === "interviews" ? entry.title : entry.eyebrow);
  showPageTitle(route);

  placeDateControl(route, entry);
  const offWorkday = route !== "today";
  // The cloud reports the connection on every screen; the words beside it are about the day's draft.
  saveState?.removeAttribute("hidden");
  saveState?.querySelector("span")?.toggleAttribute("hidden", offWorkday);
  document.querySelector(".day-status")?.toggleAttribute("hidden", offWorkday);
}

/** The «+» stands on every screen of whoever may add anything at all. */
export function updateContextFab(): void {
  const isShown = !isReadOnly();
  document.getElementById("contextFab")?.toggleAttribute("hidden", !isShown);
  document.body.classList.toggle("fab-visible", isShown);
}
