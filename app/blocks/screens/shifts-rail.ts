/*
 * Registers the shifts rail over `globals.state.shiftSlots`, read on each call, and publishes its
 * blocks and renderers with `_shiftAll`.
 */
import { globals } from "../../../lib/globals";
import { registerRail } from "../../rails/markup";
import { _shiftAll, SHIFTS_BLOCKS } from "../../rails/shifts";
import { exposeUntyped } from "../untyped";

export function startShiftsRail(): void {
  const renderers = registerRail("shifts", "Блоки смен", SHIFTS_BLOCKS, () => globals.state.shiftSlots);
  exposeUntyped({ SHIFTS_BLOCKS, _shiftAll, ...renderers });
}
