/*
 * Cuts the navigation down for a person who works in hiring alone. The recruiting entries follow
 * their right for everybody; the rest is done for hiringOnly profiles: a leads entry is added,
 * home links are turned to recruiting, and routes outside HIRING_ROUTES are hidden.
 */
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { findAroundScreens } from "../../lib/dom/in-sight";
import { paint } from "../../lib/dom/paint";
import { HIRING_ROUTES } from "../../lib/domain/hiring-only";
import type { Rights } from "./rights";

export function setShown(selector: string, shown: boolean): void {
  for (const element of document.querySelectorAll(selector)) element.toggleAttribute("hidden", !shown);
}

/** Everybody else reaches the leads inside the hiring screen, whose entry then stays lit. */
function addLeadsEntry(): void {
  const interviews = document.querySelector('.nav-item[data-route="interviews"]');
  // The second test keeps a repeated call from adding the entry twice. Without an interviews entry
  // there is no place to put it.
  if (!interviews || document.querySelector('.nav-item[data-route="leads"]')) return;
  const leads = Object.assign(document.createElement("a"), { className: "nav-item", href: "#leads" });
  leads.dataset.route = "leads";
  paint(leads, html`${icon("contact-round")}<span>Лиды</span>`);
  (interviews.closest(".nav-item-row") ?? interviews).after(leads);
}

function hideOtherRoutes(selector: string, attribute: string): void {
  for (const element of document.querySelectorAll<HTMLElement>(selector)) {
    // Hides but does not reveal: an allowed route keeps the state it had.
    if (!HIRING_ROUTES.includes(element.getAttribute(attribute) ?? "")) element.hidden = true;
  }
}

/** What somebody who works in hiring alone has no use for is marked `data-not-for-recruiters`. */
export function applyHiringLockdown(rights: Rights): void {
  for (const entry of findAroundScreens('.nav-item[data-route="recruiting"]'))
    entry.toggleAttribute("hidden", !rights.recruiting);
  if (!rights.hiringOnly) return;
  addLeadsEntry();
  for (const link of document.querySelectorAll('a[href="#home"]')) link.setAttribute("href", "#recruiting");
  hideOtherRoutes(":is(.nav-item, .tabbar-item)[data-route]", "data-route");
  hideOtherRoutes("[data-route-page]", "data-route-page");
  setShown("[data-not-for-recruiters]", false);
}
