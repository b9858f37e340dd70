/*
 * Connects the install banner's two buttons and hands back the functions that show and hide it,
 * along with the one that opens the iOS sheet. Both buttons hide the banner, but only dismissing
 * stores a time, which keeps the banner from being offered again for a week.
 */
import { defineEntry } from "../../lib/define-entry";
import { findElements } from "../../lib/dom/elements";
import { fade } from "./fade";
import { showIosInstallSheet } from "./install/ios-sheet";
import { acceptInstallOffer, INSTALL_DISMISS_KEY, snooze } from "./install/offers";

declare global {
  interface Globals {
    showInstallBanner(): Promise<void>;
    hideInstallBanner(): void;
    showIosInstallSheet(): Promise<void>;
  }
}

export default defineEntry({
  offers: ["showInstallBanner", "showIosInstallSheet"],
  ifLoaded: ["hideInstallBanner"],
  mount(host) {
    const { pwaInstallBanner, pwaInstallAccept, pwaInstallDismiss } = findElements({
      pwaInstallBanner: "element",
      pwaInstallAccept: "button",
      pwaInstallDismiss: "button",
    });
    const hideInstallBanner = () => fade(pwaInstallBanner, false);
    pwaInstallAccept.addEventListener("click", () => {
      hideInstallBanner();
      // Started straight from the click, because browsers want a user gesture for the prompt. A
      // rejected prompt is already swallowed inside.
      void acceptInstallOffer();
    });
    pwaInstallDismiss.addEventListener("click", () => {
      snooze(INSTALL_DISMISS_KEY);
      hideInstallBanner();
    });
    return {
      hideInstallBanner,
      showInstallBanner: async () => fade(pwaInstallBanner, true),
      showIosInstallSheet: async () => showIosInstallSheet(host),
    };
  },
});
