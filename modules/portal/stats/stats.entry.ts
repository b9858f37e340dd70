// The photographer's own figures of closed days, and the boards of the city and the network.
import { defineEntry } from "../../../lib/define-entry";
import { cabinetHost } from "../cabinet";
import { createStats } from "./own-stats";
import { createTop } from "./top";

export default defineEntry({
  offers: ["portalStatsTab", "portalTopTab"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const [stats, top] = [createStats(host), createTop(host)];
    return { portalStatsTab: () => stats, portalTopTab: () => top };
  },
});
