// Named equipment: single pieces that people take home.
import type { EquipmentReply, EquipmentStatus, InventoryUnit } from "../../contracts/inventory";
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { cardOf } from "../team/cards";
import { type InCity, type Unit, unitsOf } from "./records";

export function unitRecord({ city, record }: InCity<Unit>): InventoryUnit {
  const { employeeId, isWrittenOff, ...unit } = record;
  return { ...unit, holder_name: (employeeId && cardOf(city.world, employeeId)?.employee.fullName) || "" };
}

export const unitReads = [
  read("GET /api/equipment", {
    who: isManagement,
    find: namedCity,
    reply(_call, { city }): EquipmentReply {
      const units = unitsOf(city);
      const totals: Partial<Record<EquipmentStatus, number>> = {};
      for (const { status } of units) totals[status] = (totals[status] ?? 0) + 1;
      return { ok: true, city: city.code, items: units.map((record) => unitRecord({ city, record })), totals };
    },
  }),
];
