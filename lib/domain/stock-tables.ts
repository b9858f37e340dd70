/*
 * Holds the labels, tones and order of stock and equipment choices, and decides when a stock item
 * is running low. Each table is written once, and the lists and lookups by code are derived from
 * it, so a new code is added in one place.
 */
import { byCode, choices, statuses } from "./staff-tables";

/** Stock is counted by quantity; equipment is named pieces with a serial number that are issued to people. */

export const INV_CATEGORY_MAP: Record<string, string> = {
  camera: "Фотоаппараты",
  lens: "Объективы",
  power: "Поверы",
  battery: "Батареи",
  accessory: "Переходники",
  light: "Свет",
  other: "Прочее",
};
export const INV_CATEGORIES = choices(INV_CATEGORY_MAP);

export const INV_STATUSES = statuses({
  working: ["В работе", "green"],
  repair: ["Ремонт", "amber"],
  broken: ["Сломано", "red"],
  reserve: ["Резерв", "blue"],
  lost: ["Утеряно", "muted"],
});
export const INV_STATUS_MAP = byCode(INV_STATUSES);

const INV_LOW_THRESHOLDS: Record<string, number> = { camera: 1, battery: 3 };
const INV_LOW_DEFAULT = 2;

/**
 * A missing or unlisted category gets the default, so a lens is low at 2.
 */
function invThreshold(category: string | null | undefined): number {
  return INV_LOW_THRESHOLDS[category ?? ""] ?? INV_LOW_DEFAULT;
}

export function lowStock(item: { status?: string; qty?: unknown; category?: string }): boolean {
  // The threshold itself counts as low: 3 batteries are, 4 are not. A missing quantity becomes NaN
  // and is never low, but null becomes 0 and is.
  return item.status === "working" && Number(item.qty) <= invThreshold(item.category);
}

export const EQUIP_KIND_MAP: Record<string, string> = {
  camera: "Камера",
  lens: "Объектив",
  flash: "Вспышка",
  other: "Прочее",
};
export const EQUIP_KINDS = choices(EQUIP_KIND_MAP);

export const EQUIP_STATUSES = statuses({
  in_stock: ["На складе", "green"],
  issued: ["Выдано", "blue"],
  repair: ["Ремонт", "amber"],
  written_off: ["Списано", "muted"],
});
export const EQUIP_STATUS_MAP = byCode(EQUIP_STATUSES);
