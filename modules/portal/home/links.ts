// The tab "more": the ways that the board itself does not show.
import type { PortalTab } from "../../../contracts/portal";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { paint } from "../../../lib/dom/paint";
import { portalTabAvailable } from "../frame/tab-table";

/**
 * Drawn in this order, less the tabs that have no door at the moment.
 */
const LINKS = [
  { tab: "academy", icon: "graduation-cap", title: "Академия" },
  { tab: "gamif", icon: "award", title: "Достижения" },
  { tab: "top", icon: "trophy", title: "Топ" },
  { tab: "profile", icon: "user", title: "Профиль" },
];

export function createLinks(list: HTMLElement): PortalTab {
  // The button carries only the tab's name, like the other ways marked with data-portal-tab.
  const linkHtml = (link: (typeof LINKS)[number]) =>
    html`<button class="portal-entry" type="button" data-portal-tab="${link.tab}">${icon(link.icon)}<span><b>${link.title}</b></span>${icon("chevron-right")}</button>`;
  // Filtered at each opening and not at creation, so the list follows doors that have come or gone
  // since.
  return { open: () => paint(list, html`${LINKS.filter(({ tab }) => portalTabAvailable(tab)).map(linkHtml)}`) };
}
