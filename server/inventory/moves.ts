// Stock that goes to another city. Both cities change in one step, and together they own as much as before.
import type { MoveDestinationsReply, MoveReply } from "../../contracts/inventory";
import type { Call } from "../ground/call";
import { readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { notify } from "../ground/notifications";
import { newId } from "../ground/records";
import { citiesInUse, cityByCode, isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { demandOpen } from "./access";
import { demandCurrent, itemEntity, itemTrail, type LoggedItem, namedItem } from "./items";
import { type InCity, type Item, inventoryOf, stockOf } from "./records";

/** Not only the caller's own: whoever sends something need not see the other city. */
function destinationsOf(city: City): City[] {
  // The currency has to match because a row carries its price as a bare number, which would mean
  // another sum elsewhere.
  return citiesInUse(city.world).filter(
    (other) => other !== city && other.currencyCode === city.currencyCode && !inventoryOf(other).isClosed,
  );
}

/**
 * For comparison alone: " Canon  R5 " and "canon r5" count as the same name.
 */
const wordsOf = (name: string) => name.trim().toLowerCase().replace(/\s+/g, " ");

/** A camera has a number and a history of its own, so it never disappears into another row. */
function rowToJoin(city: City, item: Item): Item | undefined {
  if (item.category === "camera") return undefined;
  // The price has to be equal too, as a joined row has one price for all its pieces. A row without
  // a price joins only another without one.
  return stockOf(city).find(
    ({ name, category, status, price }) =>
      wordsOf(name) === wordsOf(item.name) &&
      category === item.category &&
      status === item.status &&
      price === item.price,
  );
}

/** Answers the row in which the units have arrived. What goes whole and joins nothing keeps its id and its files. */
function carry(call: Call, { city, record }: InCity<Item>, to: City, qty: number): Item {
  const joined = rowToJoin(to, record);
  // The very object changes lists. It is cut from the city's own items, since stockOf returns a
  // filtered copy and a splice there would remove nothing.
  if (!joined && qty === record.qty) {
    const { items } = inventoryOf(city);
    items.splice(items.indexOf(record), 1);
    inventoryOf(to).items.push(record);
    return record;
  }
  // Pieces that are not in repair leave first. Of 5 with 2 in repair, moving 3 leaves 2, both in
  // repair; moving 4 leaves 1 in repair and takes 1 along.
  const left = record.qty - qty;
  const repairLeft = Math.min(record.repairQty, left);
  const repairMoved = record.repairQty - repairLeft;
  // When the whole quantity joins another row, this one stays behind with 0 pieces.
  Object.assign(record, { qty: left, repairQty: repairLeft });
  if (joined) {
    Object.assign(joined, { qty: joined.qty + qty, repairQty: joined.repairQty + repairMoved });
    return joined;
  }
  // What belongs to the old row alone is not copied. The aliases get an array of their own, or a
  // later edit in one city would show in the other.
  const own = { id: newId(call.world), serial: "", files: [], aliases: [...record.aliases], bundle: undefined };
  // The record already holds the reduced numbers here, so the moved quantities have to come after
  // the spread.
  const added: Item = { ...record, ...own, qty, repairQty: repairMoved };
  inventoryOf(to).items.push(added);
  return added;
}

function move(call: Call, found: InCity<Item>): MoveReply {
  const { city, record } = found;
  demandOpen(city);
  const to = cityByCode(call.world, call.input.toCity);
  // Checked anew at the time of the move, because a destination offered earlier may have closed
  // since.
  if (!destinationsOf(city).includes(to)) throw new Refusal(409, "Этот город сейчас не принимает технику");
  const qty = readWhole(call.input.qty, "Количество", 1);
  if (qty > record.qty) throw new Refusal(409, `В этой позиции только ${record.qty} шт`);

  const note = { action: "inventory.move" } as const;
  const detail = { from: city.code, fromTitle: city.title, to: to.code, toTitle: to.title, moved: qty };
  // The log needs a quantity for each city by itself. A row that goes whole keeps its qty of 5 in
  // the record, while this city drops from 5 to 0.
  const here: LoggedItem = { ...found, qtyHere: record.qty, detail };
  let arrived = record;
  // Both the logged quantity and the stock change inside the callback, so the entry can show the
  // state before and after.
  itemTrail.changed(call, here, note, () => {
    here.qtyHere = record.qty - qty;
    arrived = carry(call, found, to, qty);
  });
  const total = arrived.qty;
  // Starts from what the other city had before: 2 pieces joining 3 give a total of 5 and are
  // logged as 3 to 5, and a new row as 0 to 2.
  const there: LoggedItem = { city: to, record: arrived, qtyHere: total - qty, detail };
  // The stock has already moved by now. This callback changes only the number that is logged.
  itemTrail.changed(call, there, note, () => Object.assign(there, { qtyHere: total }));
  notify(call, {
    kind: "inventory_arrival",
    values: { name: record.name, origin: city.title, count: qty, author: call.account.fullName },
    city: to,
    route: "inventory",
    entityId: String(arrived.id),
    audience: isManagement,
  });
  return { ok: true, moved: qty };
}

export const moveRoutes = [
  read("GET /api/inventory/move-destinations", {
    who: isManagement,
    find: namedCity,
    reply: (_call, { city }): MoveDestinationsReply => ({
      ok: true,
      city: city.code,
      cities: destinationsOf(city).map(({ code, title }) => ({ code, title })),
    }),
  }),
  write("POST /api/inventory/move", {
    who: isManagement,
    // The row's id comes as itemId here, not as the id that namedItem reads by default.
    find: (call) => namedItem(call, call.input.itemId),
    settlesDebts: true,
    guard: demandCurrent,
    apply: move,
    offline: { ...itemEntity, name: "inventory.move" },
  }),
];
