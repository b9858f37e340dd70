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

  function fill(): void {
    const message = place.querySelector<HTMLElement>("[role=status]");
    if (isFilled || !message) return;
    isFilled = true;
    void globals.pwaColdShortcuts(place, message);
  }

  place.addEventListener("toggle", fill, { signal });
  for (const type of ["online", "offline", "tarkel:outbox-status"]) addEventListener(type, show, { signal });
  show();
}
