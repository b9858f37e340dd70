import type { Presentation } from "../../lib/screen/look/presentation";
import type { Inventory, Part } from "./context";
import { createHeader } from "./frame/header";
import { createStock } from "./stock";

/** The parts, and the names that `screen.ts` offers to other areas. A later part is painted later. */
export function createParts(inventory: Inventory, presentation: Presentation) {
  const stock = createStock(inventory);
  const parts: Part[] = [createHeader(inventory, presentation), ...stock.parts];
  return { parts, offered: stock.offered };
}
