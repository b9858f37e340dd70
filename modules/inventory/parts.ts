import type { Presentation } from "../../lib/screen/look/presentation";
import type { Inventory, Part } from "./context";
import { createBulkBar } from "./frame/bulk-bar";
import { createHeader } from "./frame/header";
import { registerInventoryRail } from "./rail";
import { createStock } from "./stock";

/** The parts, and the names that `screen.ts` offers to other areas. A later part is painted later. */
export function createParts(inventory: Inventory, presentation: Presentation) {
  const stock = createStock(inventory);
  registerInventoryRail(() => ({
    inventory: inventory.rows(),
    equipment: inventory.equipment.data?.items,
    equipTotals: inventory.equipment.data?.totals,
  }));
  const parts: Part[] = [createHeader(inventory, presentation), createBulkBar(inventory), ...stock.parts];
  return { parts, offered: stock.offered };
}
