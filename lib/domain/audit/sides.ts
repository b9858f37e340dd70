// What a logged record was before a change, and what it became.
import type { AuditEvent } from "../../../contracts/history";
import { asNumber, asRecord, asRecords, isRecord } from "../../parse";
import { cleanText, firstOf, isFilled, isSet } from "./values";

/** Also an event of an older log, whose detail may have any shape. */
export type LoggedChange = Pick<AuditEvent, "action"> & { detail?: unknown };

interface Sides {
  before: unknown;
  after: unknown;
}

/** A sale of goods; what the log does not say is missing. Sums are hundredths, as they were stored. */
export interface AddonSaleSnapshot {
  productName?: unknown;
  quantity?: unknown;
  grossMinor?: unknown;
  photographerMinor?: unknown;
  companyMinor?: unknown;
  employeeName?: unknown;
  businessDate?: unknown;
  correctionReason?: unknown;
  shiftId?: unknown;
  id?: unknown;
}

const SALE_FIELDS: Record<keyof AddonSaleSnapshot, readonly string[]> = {
  productName: ["productName", "product_name", "product", "name"],
  quantity: ["quantity", "qty"],
  grossMinor: ["grossMinor", "gross_minor", "totalMinor", "total_minor", "lineTotalMinor", "line_total_minor"],
  photographerMinor: ["photographerMinor", "photographer_minor", "commissionMinor", "commission_minor"],
  companyMinor: ["companyMinor", "company_minor"],
  employeeName: ["employeeName", "employee_name", "employee"],
  businessDate: ["businessDate", "business_date", "date"],
  correctionReason: ["correctionReason", "correction_reason", "reason"],
  shiftId: ["shiftId", "shift_id"],
  id: ["id", "saleId", "sale_id"],
};

export function isAddonSaleAction(action: unknown): boolean {
  return String(action ?? "").startsWith("addon_sale.");
}

function itemText(item: Record<string, unknown>): string {
  const name = cleanText(item.name || item.productName || item.product_name || item.title);
  const quantity = Number(item.quantity ?? item.qty ?? 1);
  return name && quantity > 0 ? `${quantity} × ${name}` : name;
}

/** Undefined when neither the side nor its fallback says anything about a sale. */
function addonSaleSnapshot(value: unknown, fallback: unknown): AddonSaleSnapshot | undefined {
  const [own, other] = [asRecord(value), asRecord(fallback)];
  const items = asRecords([own.items, other.items].find(Array.isArray));
  const sale: AddonSaleSnapshot = {};
  for (const [field, keys] of Object.entries(SALE_FIELDS) as [keyof AddonSaleSnapshot, string[]][]) {
    sale[field] = firstOf(own, keys) ?? firstOf(other, keys);
  }
  sale.productName ??= items.map(itemText).filter(Boolean).join(" · ") || undefined;
  sale.quantity ??= items.reduce((sum, item) => sum + asNumber(item.quantity ?? item.qty), 0) || undefined;
  if (isSet(sale.grossMinor) && isSet(sale.photographerMinor)) {
    const rest = Number(sale.grossMinor) - Number(sale.photographerMinor);
    if (Number.isFinite(rest)) sale.companyMinor ??= rest;
  }
  const known = Object.entries(sale).filter(([, value]) => isFilled(value));
  return known.length ? Object.fromEntries(known) : undefined;
}

function olderSide(detail: Record<string, unknown>, side: "before" | "after"): unknown {
  const [total_minor, items] = [detail[`${side}_total_minor`], detail[`${side}_items`]];
  return isSet(total_minor) || isSet(items) ? { total_minor, items } : undefined;
}

/** The sides of an add-on sale. The reason of a correction belongs to what it became. */
export function addonSaleSides(
  action: unknown,
  detail: Record<string, unknown>,
  rawBefore: unknown = detail.before,
  rawAfter: unknown = detail.after,
): { before?: AddonSaleSnapshot; after?: AddonSaleSnapshot } {
  const isCorrection = action === "addon_sale.correct";
  const before =
    rawBefore ?? (isCorrection ? olderSide(detail, "before") : action === "addon_sale.delete" ? detail : undefined);
  const after =
    rawAfter ?? (isCorrection ? olderSide(detail, "after") : action === "addon_sale.create" ? detail : undefined);
  const { reason, correctionReason, correction_reason, ...withoutReason } = detail;
  return {
    before: isSet(before) ? addonSaleSnapshot(before, withoutReason) : undefined,
    after: isSet(after) ? addonSaleSnapshot(after, detail) : undefined,
  };
}

/** Pairs in which older events told both sides, and the field that they speak of. */
const OLDER_PAIRS = [
  ["old", "new", "value"],
  ["from", "to", "status"],
  ["prev", "amount", "amount"],
] as const;

export function sidesOf({ action, detail: sent }: LoggedChange): Sides {
  const detail = asRecord(sent);
  if (isAddonSaleAction(action)) {
    const { before, after } = addonSaleSides(action, detail);
    return { before, after };
  }
  const { before, after } = detail;
  if (isSet(before) && isSet(after)) return { before, after };
  // A move's "to" is a city.
  const pairs = action === "inventory.move" ? [] : OLDER_PAIRS;
  const pair = pairs.find(([old, next]) => isSet(detail[old]) || isSet(detail[next]));
  if (!pair) return { before, after };
  const [old, next, field] = pair;
  return { before: { [field]: detail[old] }, after: { [field]: detail[next] } };
}

/** What a city owns. Pieces that go to a repair or come back from it are owned all the same. */
export const STOCK_FIELDS = ["qty"];
export const MONEY_FIELDS = [
  "revenueMinor",
  "amountMinor",
  "amount_minor",
  "grossMinor",
  "gross_minor",
  "totalMinor",
  "total_minor",
  "amount",
  "revenue",
  "paid",
];

interface NumericChange {
  key: string;
  oldValue: number;
  newValue: number;
  delta: number;
}

/** The first of the fields that both sides have as a number and that differs. */
export function numericChange(event: LoggedChange, keys: readonly string[]): NumericChange | undefined {
  const { before, after } = sidesOf(event);
  if (!isRecord(before) || !isRecord(after)) return undefined;
  for (const key of keys) {
    if (!Object.hasOwn(before, key) || !Object.hasOwn(after, key)) continue;
    const [oldValue, newValue] = [Number(before[key]), Number(after[key])];
    const delta = newValue - oldValue;
    if (Number.isFinite(delta) && delta !== 0) return { key, oldValue, newValue, delta };
  }
  return undefined;
}
