// On a phone the managers' menu follows a swipe from the left edge, and back.
import { isNarrowScreen, isRendered } from "../../lib/dom/dom";
import { bindDrawerSwipes } from "../../lib/dom/drawer-swipe";
import { setMobileMenu } from "../../lib/dom/mobile-menu";
import { state } from "../state";

/** Empty where nobody may use the menu. */
function contextOf(shell: Element): string {
  const { profile } = state;
  const actor = profile?.uid ?? profile?.telegram_user_id ?? profile?.telegramUserId ?? profile?.id;
  const inManagerShell = profile?.role && profile.role !== "employee" && !state.portalMode && !state.portalAs;
  // The conditions are read from `state` at each call, so a swipe is refused as soon as the portal
  // opens, the boot halts or the tab is hidden.
  if (!actor || !inManagerShell || state.bootHalted || document.hidden) return "";
  if (shell.closest("[hidden], [inert], .portal-mode, .booting") || !isRendered(shell)) return "";
  // Who is signed in, the city and the route in one string: if any of them changes during a
  // gesture, the string differs and the menu does not open.
  return JSON.stringify([actor, profile.actorRef, profile.accountId, profile.role, state.summaryCity, state.route]);
}

export function bindMobileMenuSwipes(): void {
  const shell = document.querySelector<HTMLElement>(".app-shell");
  const sidebar = shell?.querySelector(".sidebar");
  if (!shell || !sidebar) return;
  bindDrawerSwipes({
    shell,
    sidebar,
    isOpen: () => sidebar.classList.contains("mobile-open"),
    setOpen: setMobileMenu,
    isNarrow: isNarrowScreen,
    // A function, so that the context can be asked for again while the finger is still down.
    context: () => contextOf(shell),
  });
}
