// The photographer's own place in the staff rating.
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { cabinetHost } from "../cabinet";
import { createRatingTab } from "./tab";

export default defineEntry({
  offers: ["portalRatingTab"],
  // The tab is built once, on mounting, so every call of portalRatingTab gets the same tab with
  // the data it has already read.
  mount(host) {
    const tab = createRatingTab(cabinetHost(host), findElements({ portalRatingV2: "element" }).portalRatingV2);
    return { portalRatingTab: () => tab };
  },
});
