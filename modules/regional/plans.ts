import { globals } from "../../lib/globals";
import type { Part, Region } from "./context";

/** «Планы» is the network's command center, which reads and draws by itself. */
export function createPlans(region: Region): Part {
  let mounted: Promise<void> | undefined;
  return {
    view: "operations",
    paint(place, month) {
      const title = month?.regional.displayName ?? "Регион";
      mounted = globals.mountNetworkPlans(place, { surface: "regional", uid: region.selected().uid, title });
    },
    async read({ quiet, canContinue }) {
      if (quiet) return (await globals.refreshNetworkPlans("regional", { canContinue })) === true;
      await mounted;
      return false;
    },
  };
}
