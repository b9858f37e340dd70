import type { Part, Region } from "./context";
import { createSummary } from "./ledger";
import { createPlans } from "./plans";
import { createStockTakes } from "./stock-takes";
import { createTeam } from "./team";
import { createTransfers } from "./transfers";
import { createWorkday } from "./workday";

/** In the order of the tabs. A view without a part has no tab. */
export function createParts(region: Region): Part[] {
  return [
    createPlans(region),
    createSummary(region),
    createWorkday(region),
    createTransfers(region),
    createTeam(region),
    createStockTakes(region),
  ];
}
