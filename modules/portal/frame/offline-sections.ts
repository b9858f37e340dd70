import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { globals } from "../../../lib/globals";

/** The cabinet's way to what can be prepared without a network. It shows only while there is none. */
export function offerOfflineSections({ state, signal }: Host): void {
  const { portalOffline: place } = findElements({ portalOffline: "element" });
  let isFilled = false;

  function show(): void {
    place.hidden = Boolean(state.portalAs) || (navigator.onLine && !state.offlineStartup);
  }

  async function fill(): Promise<void> {
    const message = place.querySelector<HTMLElement>("[role=status]");
    if (isFilled || !message) return;
    isFilled = true;
    await globals.showColdShortcuts(place, message);
  }

  async function unfold(): Promise<void> {
    await fill();
    // It is the menu's last item, and would open below the edge of a phone.
    if (place.hasAttribute("open")) place.scrollIntoView({ block: "nearest" });
  }

  place.addEventListener("toggle", unfold, { signal });
  for (const type of ["online", "offline", "tarkel:outbox-status"]) addEventListener(type, show, { signal });
  show();
}
