/*
 * Builds the game tab once at mount; `portalGamifTab` returns that same one.
 */
import { defineEntry } from "../../../lib/define-entry";
import { createGameTab } from "./game-tab";

export default defineEntry({
  offers: ["portalGamifTab"],
  mount(host) {
    const tab = createGameTab(host);
    return { portalGamifTab: () => tab };
  },
});
