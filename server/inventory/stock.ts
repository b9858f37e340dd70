// How the stock is told: its rows, their baselines and the totals over them.
import type { InventoryBaseline, InventoryItem, StockReply, StockStatus } from "../../contracts/inventory";
import { sumOf } from "../../lib/domain/money";
import type { RequestCall } from "../ground/call";
import { leaseOf } from "../ground/offline/leases";
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { type Account, type City, timestamp, type World } from "../ground/world";
import { modelPhotoOf } from "./models";
import { type InCity, type Item, stockOf } from "./records";

/** An observer gets no baseline, and so nothing to stand a command on. */
export const mayWrite = ({ rights }: Account) => !rights.read_only_admin;

/** Without files and the model's photo, which other commands change. */
export function itemBaseline({ record }: InCity<Item>): InventoryBaseline {
  // The camelCase repair fields are renamed here to the names the contract uses. A field added to
  // this list becomes part of what a client compares before it writes.
  const { id, name, category, qty, status, comment, repairQty, repairNote, price, serial } = record;
  return { id, name, category, qty, status, comment, repair_qty: repairQty, repair_note: repairNote, price, serial };
}

/** A new row compares only where it goes. */
export const newItemBaseline = ({ city }: { city: City }): InventoryBaseline => ({ city: city.code });

/**
 * Builds one row of the reply. `item` gathers what the destructuring leaves over, and from it only
 * the named fields go out, so a new field of the record stays on the server until it is added
 * here. Files leave as a count, and a missing `pricedAt` becomes an empty string.
 */
export function itemRecord(account: Account, world: World, found: InCity<Item>): InventoryItem {
  const { id, name, category, qty, status, comment, repairQty, repairNote, price, ...item } = found.record;
  const photo = modelPhotoOf(world, found.record);
  const current = itemBaseline(found);
  // Both `_offline` keys hold the same baseline object. For an observer the spread gets `false`
  // and adds nothing, so the keys are absent rather than null.
  return {
    id,
    name,
    category,
    qty,
    status,
    comment,
    repair_qty: repairQty,
    repair_note: repairNote,
    price,
    priceSource: item.priceSource,
    priceUpdatedAt: item.pricedAt ? timestamp(item.pricedAt) : "",
    serial: item.serial,
    ...(photo && { modelPhoto: { id: photo.id, name: photo.name } }),
    filesCount: item.files.length,
    aliases: item.aliases,
    ...(mayWrite(account) && { _offlineCurrent: current, _offlineWriteoffCurrent: current }),
  };
}

/**
 * A price of null counts as unpriced and adds nothing to the value, while a price of 0 counts as
 * priced. `unpriced` counts rows, not pieces: 3 pieces at 100 beside a row of 2 without a price
 * give a value of 300 and `unpriced` 1.
 */
export function parkOf(items: readonly Item[]) {
  const unpriced = items.filter(({ price }) => price === null).length;
  return { value: sumOf(items, ({ qty, price }) => qty * (price ?? 0)), unpriced };
}

function stockReply(call: RequestCall, { city }: { city: City }): StockReply {
  const { account, world } = call;
  const items = stockOf(city);
  const totals: Partial<Record<StockStatus, number>> = {};
  // Adds up quantities, not rows: two rows of one status with 2 and 3 pieces give 5. A status
  // without rows has no key at all.
  for (const { status, qty } of items) totals[status] = (totals[status] ?? 0) + qty;
  const park = parkOf(items);
  return {
    ok: true,
    city: city.code,
    items: items.map((record) => itemRecord(account, world, { city, record })),
    totals,
    park_value: park.value,
    items_no_price: park.unpriced,
    ...(mayWrite(account) && { offlineCurrent: newItemBaseline({ city }) }),
    offlineOperations: leaseOf(call, city),
  };
}

export const stockReads = [read("GET /api/inventory", { who: isManagement, find: namedCity, reply: stockReply })];
