import { closest } from "../../lib/dom/dom";
import { isMobileMenuOpen, setMobileMenu } from "../../lib/dom/mobile-menu";
import { applyRoute } from "../../shell/routing/router";
import { state } from "../../shell/state";

/** The menu and the fragment, and nothing else: enough to move about when the full event binding failed. */
export function bindEmergencyShellNavigation(): void {
  const root = document.documentElement;
  if (root.dataset.emergencyNavBound) return;
  root.dataset.emergencyNavBound = "1";
  document.addEventListener("click", (event) => {
    if (closest(event, ".mobile-menu")) setMobileMenu(!isMobileMenuOpen());
    else if (closest(event, "#navScrim, a[data-route]")) setMobileMenu(false);
  });
  addEventListener("hashchange", () => {
    if (!state.route) return;
    applyRoute().catch((error) => console.error("[startup] emergency route failed", error));
  });
}
