import { globals } from "../../../lib/globals";
import { asRecords } from "../../../lib/parse";
import { fmtPct } from "../../../lib/text";
import { INVENTORY_BLOCKS, type InventoryData } from "../../rails/inventory";
import { _mrow, _split, registerRail } from "../../rails/markup";
import { exposeUntyped } from "../untyped";

function _invData(): InventoryData {
  const { equipment, equipTotals, inventory, invTotals } = globals.state;
  return { equipment, equipTotals, inventory: asRecords(inventory), invTotals };
}

export function startInventoryRail(): void {
  exposeUntyped({
    INVENTORY_BLOCKS,
    _invData,
    ...registerRail("inventory", "Блоки склада", INVENTORY_BLOCKS, _invData),
  });
  // The first rail to start also publishes what all rails, and the screens with rails of their own, share.
  exposeUntyped({ _mrow, _split, fmtPct });
}
