// How a row of the stock is found, changed and logged. No unit goes without a reason, and none on an outdated view.
import type { InventoryItem, StockItemReply } from "../../contracts/inventory";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { withoutBlanks } from "../../lib/domain/money";
import { asText, isRecord } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call, RequestCall } from "../ground/call";
import { conflict } from "../ground/conflict";
import { decimalOf } from "../ground/fields";
import { fileFacts } from "../ground/files";
import { type Body, Refusal } from "../ground/http";
import type { Entity } from "../ground/offline/operation";
import { isManagement, seesCity } from "../ground/rights";
import { type InCity, type Item, openRevision, stockOf } from "./records";
import { itemBaseline, itemRecord } from "./stock";

export const CONFLICT = "INVENTORY_CONFLICT";

const DEAREST = 100_000_000;

/** With what the log is to say of one city's side, where a unit leaves it for another. */
export interface LoggedItem extends InCity<Item> {
  qtyHere?: number;
  detail?: Body;
}

export const itemTrail = auditTrail<LoggedItem>({
  entity: "inventory",
  right: isManagement,
  describe({ city, record, qtyHere = record.qty, detail }) {
    const { id, name, category, status, comment, repairQty, repairNote, price, serial, files } = record;
    return {
      id,
      city,
      fields: {
        name,
        category,
        qty: qtyHere,
        status,
        comment,
        repair_qty: repairQty,
        repair_note: repairNote,
        serial,
        priceMinor: price === null ? null : Math.round(price * 100),
        files: files.map(fileFacts),
      },
      target: { route: "inventory", recordLabel: name },
      detail: { item_id: id, name, currency: city.currencyCode, ...detail },
    };
  },
});

/**
 * In whichever city it is now. A row of a city that the caller does not see is not there: a 403 would cost the device
 * its saved copies. Only a command that has waited is told that its row has moved.
 */
export function namedItem({ world, account, input }: Call, id: unknown = input.id): InCity<Item> {
  for (const city of world.cities) {
    const record = stockOf(city).find((item) => item.id === asText(id));
    if (record && (input.offlineProtocol !== undefined || seesCity(account, city))) return { city, record };
  }
  throw new Refusal(404, "Этой позиции уже нет на складе");
}

/** For every command on one row. They share a baseline, so that they can follow each other. */
export const itemEntity: Entity<InCity<Item>> = {
  entityKey: ({ record }) => record.id,
  baseline: itemBaseline,
  conflictCode: CONFLICT,
  lastChange: ({ record }, call) => itemTrail.lastChange(call, record.id),
  comesDirectly: true,
};

/** For a direct write, which names what it was made from in the same member as a queued one. */
export function demandCurrent(call: RequestCall, found: InCity<Item>): void {
  const current = itemBaseline(found);
  const { expectedCurrent } = call.body;
  if (expectedCurrent === undefined || isCanonicallyEqual(expectedCurrent, current)) return;
  throw conflict("Позиция изменена на другом устройстве. Проверь её и повтори", {
    current,
    code: CONFLICT,
    ...itemTrail.lastChange(call, found.record.id),
  });
}

/** Its line would go on counting all of it. */
export function demandNotCounted({ city, record }: InCity<Item>): void {
  if (!openRevision(city)?.lines.some(({ itemId }) => itemId === record.id)) return;
  throw new Refusal(409, "Эту позицию сейчас считает ревизия. Заверши её, потом раздели");
}

/** As people type it: "18 000,50". Null for an empty one. */
export function readPrice(value: unknown, label = "Цена"): number | null {
  if (value === null || value === undefined) return null;
  const typed = typeof value === "string" ? withoutBlanks(value).replace(",", ".") : value;
  if (typed === "") return null;
  const price = decimalOf(typed);
  if (price >= 0 && price <= DEAREST) return Math.round(price * 100) / 100;
  throw new Refusal(400, `${label}: нужно число, ноль или больше`);
}

export const priced = ({ world }: Call, price: number | null) => ({
  price,
  ...(price === null ? { priceSource: "", pricedAt: 0 } : { priceSource: "Указана вручную", pricedAt: world.now() }),
});

export function itemReply({ account, world }: Call, found: InCity<Item>): StockItemReply {
  const item: InventoryItem = itemRecord(account, world, found);
  return { ok: true, id: item.id, item };
}

export function demandRecord(value: unknown, label: string): Body {
  if (isRecord(value)) return value;
  throw new Refusal(400, `${label}: нет данных`);
}
