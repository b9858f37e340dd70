// On a narrow window the cabinet's navigation is a drawer that keeps the focus while it is open.
import type { Host } from "../../../contracts/host";
import { isRendered } from "../../../lib/dom/dom";
import { bindDrawerSwipes } from "../../../lib/dom/drawer-swipe";
import { findElements } from "../../../lib/dom/elements";

const WIDEST_PX = 860;
/**
 * Disabled controls and those with a tabindex of -1 are left out, as Tab would not stop at them.
 */
const FOCUSABLE = 'a[href], :is(button, input, select, textarea):enabled, [tabindex]:not([tabindex="-1"])';

export function createDrawer({ state, signal }: Host) {
  const { portalRoot, portalSidebar, portalBody, portalNavToggle, portalNavClose, portalNavBackdrop } = findElements({
    portalRoot: "element",
    portalSidebar: "element",
    portalBody: "element",
    portalNavToggle: "button",
    portalNavClose: "button",
    portalNavBackdrop: "element",
  });
  // The class on the body is the only record of the state, so nothing else may toggle it without
  // the other changes made below.
  const isOpen = () => document.body.classList.contains("portal-nav-open");
  const isNarrow = () => innerWidth <= WIDEST_PX;
  const focus = (element: HTMLElement) => element.focus({ preventScroll: true });
  let returnFocus: Element | null = null;

  function setPortalNavigationOpen(open: boolean, { restoreFocus = false } = {}): void {
    // A repeated call must stop here: opening twice would otherwise overwrite the remembered
    // opener with an element inside the drawer.
    if (open === isOpen()) return;
    const opener = returnFocus;
    // The opener was copied just before, because closing clears it. Focus on the body means
    // nothing was focused, and then the toggle button gets it back.
    returnFocus = open && document.activeElement !== document.body ? document.activeElement : null;
    portalSidebar.classList.toggle("is-open", open);
    document.body.classList.toggle("portal-nav-open", open);
    portalNavToggle.ariaExpanded = String(open);
    portalNavBackdrop.hidden = !open;
    portalSidebar.role = open ? "dialog" : null;
    portalSidebar.ariaModal = open ? "true" : null;
    // Has to be lifted before focus returns below, since an element inside an inert part cannot
    // take it.
    portalBody.inert = open;
    // Waits a frame, and checks again in case the drawer was closed meanwhile.
    if (open) requestAnimationFrame(() => isOpen() && focus(portalNavClose));
    else if (restoreFocus) focus(opener instanceof HTMLElement && opener.isConnected ? opener : portalNavToggle);
  }

  const close = () => setPortalNavigationOpen(false, { restoreFocus: true });

  // Tab is left to the browser except at the edge: on the last stop it goes to the first, with
  // Shift from the first to the last. Focus found outside is pulled in, and with no stops the
  // sidebar itself is tried.
  function keepFocusInside(event: KeyboardEvent): void {
    const stops = [...portalSidebar.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
      (element) => !element.closest("[hidden]") && element.ariaHidden !== "true",
    );
    const [edge, next] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
    if (next && document.activeElement !== edge && portalSidebar.contains(document.activeElement)) return;
    event.preventDefault();
    focus(next ?? portalSidebar);
  }

  function onKey(event: KeyboardEvent): void {
    // A section without a network may cover it, and then has the keys.
    if (!isOpen() || portalSidebar.closest("[inert]")) return;
    if (event.key === "Tab") keepFocusInside(event);
    if (event.key !== "Escape") return;
    event.preventDefault();
    close();
  }

  // An empty string means that no swipe applies now. Otherwise the text names the person, tab and
  // preview, so a change in any of them gives a different context.
  function swipeContext(): string {
    const { profile, portalMode, bootHalted } = state;
    if (!profile?.role || !portalMode || bootHalted || document.hidden || !isNarrow()) return "";
    if (portalRoot.closest("[hidden], [inert], .booting") || !isRendered(portalRoot)) return "";
    return JSON.stringify([profile.id, profile.actorRef, profile.accountId, state.portalTab, state.portalAs]);
  }

  portalNavToggle.addEventListener("click", () => setPortalNavigationOpen(true), { signal });
  portalNavClose.addEventListener("click", close, { signal });
  portalNavBackdrop.addEventListener("click", close, { signal });
  document.addEventListener("keydown", onKey, { signal });
  // Undoes the inert body and the dialog role, but leaves the focus alone.
  signal.addEventListener("abort", () => setPortalNavigationOpen(false));
  bindDrawerSwipes({
    shell: portalRoot,
    sidebar: portalSidebar,
    isOpen,
    isNarrow,
    // Focus goes back only while the cabinet is still in a state to be swiped.
    setOpen: (open) => setPortalNavigationOpen(open, { restoreFocus: swipeContext() !== "" }),
    context: swipeContext,
    signal,
  });

  return { close };
}
