/*
 * Draws the connection cloud in the header and tells whether an element can be seen. Normally the
 * cloud sits in the save badge; in portal mode a copy is made once, held in module state and moved
 * to the header place now in use. The caller gets the cloud that was drawn, or undefined when
 * there is no badge, place or cloud.
 */
import { host } from "../outbox/state";
import { connectionDetails, type Standing } from "./wording";

const CLOUD = "[data-pwa-connection-cloud]";

let cabinetHolder: HTMLElement | undefined;

export function isInView(element: Element | null | undefined): boolean {
  if (!element) return false;
  const { width, height, top, right, bottom, left } = element.getBoundingClientRect();
  // Partial overlap is enough, but merely touching an edge is not: an element whose bottom is at 0
  // is out of view.
  const overlaps = right > 0 && bottom > 0 && left < innerWidth && top < innerHeight;
  return width > 0 && height > 0 && overlaps && getComputedStyle(element).visibility === "visible";
}

/** The cabinet has no save badge: its header gets a copy of the badge's cloud. */
function holderInCabinet(badge: HTMLElement): HTMLElement | undefined {
  const bar = document.querySelector(".portal-mobile-bar");
  const place = isInView(bar)
    ? bar?.querySelector(".portal-mobile-context :is(b, strong)")
    : document.querySelector(".portal-header-actions");
  if (!place) return undefined;
  if (!cabinetHolder) {
    cabinetHolder = Object.assign(document.createElement("span"), { role: "status", ariaLive: "polite" });
    cabinetHolder.dataset.pwaConnectionHost = "";
    cabinetHolder.append(badge.querySelector(CLOUD)?.cloneNode(true) ?? "");
  }
  // Appending a node that is already in the page moves it, so the cabinet never shows two clouds.
  // The check avoids moving it needlessly.
  if (cabinetHolder.parentElement !== place) place.append(cabinetHolder);
  return cabinetHolder;
}

/** Answers with the cloud. One out of view is drawn too, so that it is right when it comes back. */
export function refreshConnectionCloud(standing: Standing): Element | undefined {
  const badge = host().getElements().saveState;
  const holder = badge && host().getState().portalMode ? holderInCabinet(badge) : badge;
  const cloud = holder?.querySelector(CLOUD);
  if (!holder || !cloud) return undefined;
  const details = connectionDetails(standing);
  cloud.querySelector("[data-pwa-connection-slash]")?.toggleAttribute("hidden", standing.isOnline);
  cloud.setAttribute("aria-label", details);
  holder.title = details;
  return cloud;
}
