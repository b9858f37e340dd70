// What named equipment is called, and which units the filters and the search leave.
import type { InventoryUnit } from "../../../contracts/inventory";
import { EQUIP_KIND_MAP, EQUIP_STATUS_MAP } from "../../../lib/domain/stock-tables";
import { matchesSearch } from "../../../lib/screen/list-search";
import type { Tone } from "../../../lib/screen/look/tone";
import { toneOf } from "../stock/marks";

export const kindLabel = (kind: string) => EQUIP_KIND_MAP[kind] ?? kind;

/** A status that the client does not know shows as being in stock. */
export function standingOf(code: string): { code: string; label: string; tone: Tone } {
  const status = EQUIP_STATUS_MAP[code] ?? EQUIP_STATUS_MAP.in_stock;
  return { code: status?.code ?? code, label: status?.label ?? code, tone: toneOf(status?.tone ?? "muted") };
}

interface UnitFilters {
  /** A code or "all", as the next one. */
  kind: string;
  status: string;
}

export function filtered(units: readonly InventoryUnit[], { kind, status }: UnitFilters): readonly InventoryUnit[] {
  return units.filter((unit) => (kind === "all" || unit.kind === kind) && (status === "all" || unit.status === status));
}

export function found(units: readonly InventoryUnit[], query: string): readonly InventoryUnit[] {
  return units.filter(({ name, serial, note, holder_name: holder, kind }) =>
    matchesSearch(query, [name, serial, note, holder, kindLabel(kind)]),
  );
}
