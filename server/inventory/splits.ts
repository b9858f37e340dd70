// One row may hide several cameras, or a camera and its lens.
import type { BundleSplitReply, UnitSplitReply } from "../../contracts/inventory";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { SHORTEST_SPLIT_REASON } from "../../lib/domain/reasons";
import { asNumber } from "../../lib/parse";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readReason } from "../ground/fields";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { isManagement } from "../ground/rights";
import { write } from "../ground/route";
import { demandOpen } from "./access";
import { readName } from "./item-writes";
import {
  CONFLICT,
  demandCurrent,
  demandNotCounted,
  demandRecord,
  itemTrail,
  namedItem,
  priced,
  readPrice,
} from "./items";
import { type InCity, type Item, inventoryOf } from "./records";
import { itemBaseline } from "./stock";

/** Right behind the row that they came from. */
function addAfter({ city, record }: InCity<Item>, added: readonly Item[]): void {
  // Looks the row up by identity, so `record` has to be the stored object and not a copy. For a
  // copy indexOf gives -1, and the new rows would land at the head of the list.
  const { items } = inventoryOf(city);
  items.splice(items.indexOf(record) + 1, 0, ...added);
}

/** Serial and files stay with the first one. The pieces in repair become rows in repair, the others go back to work. */
function splitUnits(call: Call, found: InCity<Item>): UnitSplitReply {
  // Every refusal comes before the callback at the end, which alone changes the stock, so a
  // refused split leaves the row as it was.
  const { city, record } = found;
  const { qty, status } = record;
  if (record.category !== "camera") throw new Refusal(422, "На отдельные единицы делятся только камеры");
  if (qty < 2) throw new Refusal(422, "Разбивать нечего — меньше двух единиц");
  demandOpen(city);
  demandNotCounted(found);
  // A row in repair without a number of pieces counts as wholly in repair.
  const inRepair = status === "repair" ? record.repairQty || qty : 0;
  // Place 0 is the existing row. With 3 pieces and 2 in repair, places 0 and 1 stay in repair and
  // place 2 goes to work. Any other status is kept, so a broken row of three becomes three broken
  // rows.
  const single = (place: number): Partial<Item> => {
    if (status !== "repair") return { qty: 1 };
    const isThere = place < inRepair;
    const repair = { repairQty: isThere ? 1 : 0, repairNote: isThere ? record.repairNote : "" };
    return { qty: 1, status: isThere ? "repair" : "working", ...repair };
  };
  // The existing row keeps one piece, so one fewer than `qty` is created. Aliases are copied
  // because the spread alone would share one array between rows.
  const added = Array.from({ length: qty - 1 }, (_unused, place): Item => {
    const own = { id: newId(call.world), serial: "", aliases: [...record.aliases], files: [], bundle: undefined };
    return { ...record, ...own, ...single(place + 1) };
  });
  const detail = { created: added.length, rows: added.map(({ id }) => id) };
  itemTrail.changed(call, { ...found, detail }, { action: "inventory.split" }, () => {
    Object.assign(record, single(0));
    addAfter(found, added);
  });
  return { ok: true, created: added.length };
}

function splitBundle(call: Call, found: InCity<Item>): BundleSplitReply {
  const { city, record } = found;
  const { input } = call;
  const sent = demandRecord(input.expected, "Комплект");
  // Quantities may come as text, and a "1" would not equal the 1 in the baseline.
  const expected = { ...sent, qty: asNumber(sent.qty), repair_qty: asNumber(sent.repair_qty) };
  // The id is taken off because the expected state comes without it.
  const { id, ...present } = itemBaseline(found);
  if (!isCanonicallyEqual(expected, present)) {
    // After a split the row no longer matches the request, but `bundle` still holds the state
    // before it. A repeated request therefore ends here instead of adding a second lens.
    if (record.bundle && isCanonicallyEqual(expected, record.bundle)) return { ok: true, outcome: "noop" };
    throw conflict("Позиция изменена на другом устройстве. Проверь её и повтори", {
      code: CONFLICT,
      ...itemTrail.lastChange(call, record.id),
    });
  }
  if (record.category !== "camera" || record.qty !== 1) throw new Refusal(422, "Разделить можно только один комплект");
  const [body, component] = [demandRecord(input.body, "Корпус"), demandRecord(input.component, "Объектив")];
  const next = { name: readName(body.name), ...priced(call, readPrice(body.price, "Цена корпуса")) };
  // Starts as a copy, so status and repair fields carry over from the row, while text, files and
  // aliases start empty. It also holds the old id for now.
  const lens: Item = {
    ...record,
    name: readName(component.name),
    ...priced(call, readPrice(component.price, "Цена объектива")),
    category: "lens",
    comment: "",
    serial: "",
    aliases: [],
    files: [],
    bundle: undefined,
  };
  const reason = readReason(input.reason, SHORTEST_SPLIT_REASON);
  demandOpen(city);
  demandNotCounted(found);
  // The new id is taken once names, prices, reason and both demands have passed, so a refused
  // split uses none.
  lens.id = newId(call.world);
  const detail = { created: 1, rows: [lens.id] };
  itemTrail.changed(call, { ...found, detail }, { action: "inventory.split", reason }, () => {
    // Saves the state from before the split, which the check for a repeated request compares with.
    Object.assign(record, next, { bundle: present });
    addAfter(found, [lens]);
  });
  return { ok: true, outcome: "split" };
}

export const splitWrites = [
  write("POST /api/inventory/:id/split", {
    who: isManagement,
    find: namedItem,
    guard: demandCurrent,
    // Any mode other than "bundle", also a missing one, means a split into units.
    apply: (call, found): UnitSplitReply | BundleSplitReply =>
      call.input.mode === "bundle" ? splitBundle(call, found) : splitUnits(call, found),
  }),
];
