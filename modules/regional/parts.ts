import type { Part, Region } from "./context";
import { createSummary } from "./ledger";
import { createPlans } from "./plans";
import { createStockTakes } from "./stock-takes";
import { createTransfers } from "./transfers";

/** In the order of the tabs. A view without a part has no tab. */
export function createParts(region: Region): Part[] {
  return [createPlans(region), createSummary(region), createTransfers(region), createStockTakes(region)];
}
