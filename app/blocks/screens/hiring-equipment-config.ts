/*
 * Publishes the lead and equipment tables, lists and maps alike, as globals for code that reads
 * them by name instead of importing them.
 */
import { LEAD_SOURCE_MAP, LEAD_SOURCES, LEAD_STATUS_MAP, LEAD_STATUSES } from "../../../lib/domain/staff-tables";
import { EQUIP_KIND_MAP, EQUIP_KINDS, EQUIP_STATUS_MAP, EQUIP_STATUSES } from "../../../lib/domain/stock-tables";
import { exposeUntyped } from "../untyped";

export function startHiringEquipmentConfig(): void {
  exposeUntyped({ LEAD_STATUSES, LEAD_STATUS_MAP, LEAD_SOURCES, LEAD_SOURCE_MAP });
  exposeUntyped({ EQUIP_KINDS, EQUIP_KIND_MAP, EQUIP_STATUSES, EQUIP_STATUS_MAP });
}
