/*
 * Builds the inventory screen's parts from one shared `inventory` and returns them as an ordered
 * list, with the names that stock offers. Stock and equipment come first, because the detail, the
 * bulk bar and the movements are built from them. The rail is registered on the way and is no part
 * of the list.
 */
import type { Presentation } from "../../lib/screen/look/presentation";
import { createAccessButton } from "./access";
import type { InventoryAccess } from "./access/access";
import type { Inventory, Part } from "./context";
import { createDetail } from "./detail";
import { createEquipment } from "./equipment";
import { createFiles } from "./files";
import { createBulkBar } from "./frame/bulk-bar";
import { createHeader } from "./frame/header";
import { createMovements } from "./movements";
import { registerInventoryRail } from "./rail";
import { createRevision } from "./revision";
import { createStock } from "./stock";
import { createStrip } from "./strip";

/** The parts, and the names that `screen.ts` offers to other areas. A later part is painted later. */
export function createParts(inventory: Inventory, presentation: Presentation, access: InventoryAccess) {
  const stock = createStock(inventory);
  const equipment = createEquipment(inventory);
  const detail = createDetail(inventory, stock, equipment);
  // A function, so the figures are taken whenever it is called, not once at start. `inventory`
  // stays undefined until stock is read, which the rail tells apart from an empty list.
  registerInventoryRail(() => ({
    inventory: inventory.stock.data && inventory.rows(),
    equipment: inventory.equipment.data?.items,
    equipTotals: inventory.equipment.data?.totals,
  }));
  const parts: Part[] = [
    createHeader(inventory, presentation),
    createAccessButton(inventory, access),
    createStrip(inventory),
    createBulkBar(inventory, stock, equipment),
    ...stock.parts,
    equipment.part,
    detail.part,
    ...createRevision(inventory),
    createMovements(inventory, stock, detail),
    createFiles(inventory),
  ];
  return { parts, offered: stock.offered };
}
