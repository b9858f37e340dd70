import { closest } from "../../lib/dom";
import { globals } from "../../lib/globals";

function setMenuOpen(open: boolean): void {
  document.querySelector(".sidebar")?.classList.toggle("mobile-open", open);
  document.body.classList.toggle("nav-open", open);
  document.getElementById("navScrim")?.toggleAttribute("hidden", !open);
  document.getElementById("mobileMenuButton")?.setAttribute("aria-expanded", String(open));
}

/** The menu and the fragment, and nothing else: enough to move about when the full event binding failed. */
export function bindEmergencyShellNavigation(): void {
  const root = document.documentElement;
  if (root.dataset.emergencyNavBound) return;
  root.dataset.emergencyNavBound = "1";
  document.addEventListener("click", (event) => {
    if (closest(event, "#mobileMenuButton")) setMenuOpen(!document.body.classList.contains("nav-open"));
    else if (closest(event, "#navScrim, a[data-route]")) setMenuOpen(false);
  });
  addEventListener("hashchange", () => {
    if (!globals.state.route) return;
    globals.applyRoute().catch((error) => console.error("[startup] emergency route failed", error));
  });
}
