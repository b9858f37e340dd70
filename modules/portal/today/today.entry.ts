// The cabinet's first tab. Its files travel beside the frame's.
import type { PortalTab } from "../../../contracts/portal";
import { defineEntry } from "../../../lib/define-entry";

export default defineEntry({
  offers: ["portalTodayTab"],
  mount() {
    const tab: PortalTab = { open() {} };
    return { portalTodayTab: () => tab };
  },
});
