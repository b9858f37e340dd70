import type { Html } from "../../contracts/html";
import { isBooting } from "../../lib/dom/first-frame";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { hydrateIcons } from "../kit/icons";
import type { Rights } from "./rights";
import { barMode, classicRoutes, MOBILE_NAV_CATALOG, pinnedRoutes, type TabRoute } from "./tab-choice";

const MORE = html`<a class="tabbar-item" href="#" data-mobile-more="1" title="Открыть все разделы">${icon("menu")}<span>Ещё</span></a>`;

function tabHtml(route: TabRoute, isOpen: boolean): Html {
  const entry = MOBILE_NAV_CATALOG[route];
  return html`<a class="tabbar-item${isOpen && " active"}" href="#${route}" data-route="${route}"
    ${isOpen && html`aria-current="page"`}>${icon(entry.icon)}<span>${entry.label}</span></a>`;
}

function openDrawer(event: Event): void {
  // Following "#" would open the default route.
  event.preventDefault();
  document.querySelector<HTMLElement>(".mobile-menu")?.click();
}

/** The router lights the tabs from then on; a bar that was just rebuilt has to light its own. */
export function renderTabBar(bar: HTMLElement, rights: Rights, openRoute: string | undefined): void {
  const role = rights.mobileRole;
  const mode = barMode(role);
  const routes = mode === "classic" ? classicRoutes(rights) : pinnedRoutes(rights);
  const signature = `${role}:${mode}:${routes.join()}`;
  if (bar.dataset.mobileRoleSignature === signature) return;
  bar.dataset.mobileRoleSignature = signature;

  const tabs = routes.map((route) => tabHtml(route, route === openRoute));
  const hasMore = mode === "custom" && role !== "recruiter";
  bar.innerHTML = html`${tabs}${hasMore && MORE}`.markup;
  document.body.classList.toggle("has-tabbar-menu", hasMore);
  bar.querySelector("[data-mobile-more]")?.addEventListener("click", openDrawer);
  // The start-up draws the first screen's icons itself, and a laptop shows no bar.
  if (!isBooting()) hydrateIcons(bar);
}
