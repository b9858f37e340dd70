// The cabinet's first tab, as the home board or as the classic dashboard. Its files travel beside the frame's.
import type { PortalTab } from "../../../contracts/portal";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { cabinetHost } from "../cabinet";
import { createBoard } from "../home/board";
import { createLinks } from "../home/links";
import { isBoardEnabled } from "../home/preference";
import { createDashboard } from "./dashboard";

export default defineEntry({
  offers: ["portalTodayTab", "portalLinksTab"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const { portalHomeBeta, portalLinks } = findElements({ portalHomeBeta: "element", portalLinks: "element" });
    // `view` stands after the spread, so this name wins over a `view` that the board may bring
    // itself.
    const board: PortalTab = { ...createBoard(host, portalHomeBeta), view: () => "today-beta" };
    const [dashboard, links] = [createDashboard(host), createLinks(portalLinks)];
    // The preference is read at each call and not at mount, so switching between board and
    // dashboard needs no second mount. Both were built once above, and a call only picks between
    // them.
    return { portalTodayTab: () => (isBoardEnabled() ? board : dashboard), portalLinksTab: () => links };
  },
});
