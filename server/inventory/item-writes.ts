// New rows, changed rows, serials and write-offs.
import type { SerialReply, StockItemReply, StockStatus } from "../../contracts/inventory";
import { INV_CATEGORIES, INV_STATUSES } from "../../lib/domain/stock-tables";
import { asText } from "../../lib/parse";
import type { Call, RequestCall } from "../ground/call";
import { readReason, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { notify } from "../ground/notifications";
import { newId } from "../ground/records";
import { isManagement, isOwner, namedCity } from "../ground/rights";
import { write } from "../ground/route";
import type { City } from "../ground/world";
import { demandOpen } from "./access";
import { CONFLICT, demandCurrent, itemEntity, itemReply, itemTrail, namedItem, priced, readPrice } from "./items";
import { type InCity, type Item, inventoryOf, stockOf } from "./records";
import { itemBaseline, newItemBaseline } from "./stock";

const NAME_LENGTH = 120;
const SERIAL_LENGTH = 80;
/** What may still change in a closed city, together with "repair". */
const REPAIR_FIELDS = ["status", "repairQty", "repairNote"];

/**
 * The comparison is strict, so "repair " or a value of another type is refused with 400. The cast
 * rests on the caller: the type it asks for has to match the codes in the list it passes.
 */
export function codeOf<Code extends string>(value: unknown, choices: readonly { code: string }[], label: string): Code {
  const choice = choices.find(({ code }) => code === value);
  if (!choice) throw new Refusal(400, `${label}: выбери значение из списка`);
  return choice.code as Code;
}

/**
 * Trimmed before the check for emptiness, so a name of blanks alone is refused and a stored name
 * has no blanks around it.
 */
export function readName(value: unknown): string {
  const name = readText(value, "Название", NAME_LENGTH).trim();
  if (!name) throw new Refusal(400, "Укажи название");
  return name;
}

/** A row without a number for the repair has one piece there, unless it says more. */
function repairOf(input: Body, record: Item, status: StockStatus, qty: number) {
  // Any other status clears both fields. That is what keeps repairQty at 0 outside a repair, and
  // it drops the old note as soon as the row leaves the repair.
  if (status !== "repair") return { repairQty: 0, repairNote: "" };
  // The request comes first, then the number the row already had in repair, then 1. The result is
  // capped by the new quantity: a row of 5 with 3 in repair that is cut to 2 ends with 2 in
  // repair.
  const asked = input.repair_qty ?? (record.status === "repair" ? record.repairQty : 1);
  return {
    repairQty: Math.min(readWhole(asked, "В ремонте"), qty),
    repairNote: input.repair_note === undefined ? record.repairNote : readText(input.repair_note, "Где ремонтируют"),
  };
}

/** What is left out keeps its value. */
function changesOf(call: Call, record: Item): Partial<Item> {
  const { input } = call;
  // Only undefined counts as left out. A null still goes to the reader, and this is how a price
  // can be erased: readPrice turns null into null.
  const given = <Value>(name: string, read: (value: unknown) => Value, kept: Value) =>
    input[name] === undefined ? kept : read(input[name]);
  // Quantity and status are read ahead of the object below, because repairOf needs their new
  // values and not those of the record.
  const qty = given("qty", (value) => readWhole(value, "Количество"), record.qty);
  const status = given("status", (value) => codeOf<StockStatus>(value, INV_STATUSES, "Состояние"), record.status);
  // Kept apart to be compared with the old price. The source and the time of the price are stamped
  // only when it differs, so an edit of the comment does not make an old price look new.
  const price = given("price", (value) => readPrice(value), record.price);
  const next: Partial<Item> = {
    name: given("name", readName, record.name),
    category: given(
      "category",
      (value) => codeOf<Item["category"]>(value, INV_CATEGORIES, "Категория"),
      record.category,
    ),
    qty,
    status,
    comment: given("comment", (value) => readText(value, "Комментарий", 1000), record.comment),
    ...repairOf(input, record, status, qty),
    ...(price !== record.price && priced(call, price)),
  };
  // Fields that come out equal are dropped, so the result holds real changes alone and may be
  // empty. changeItem judges by these keys what was touched. The comparison by !== is enough
  // because the fields gathered above are plain values; an array here would always look changed.
  return Object.fromEntries(
    Object.entries(next).filter(([field, value]) => value !== record[field as keyof Item]),
  ) as Partial<Item>;
}

/** The saved list's form has no field for a reason; there the comment that comes along says where the units went. */
function reasonFor({ input }: Call, record: Item, next: Partial<Item>): string {
  // Without a drop in quantity the reason is optional and may stay empty.
  if (next.qty === undefined || next.qty >= record.qty) return asText(input.reason).trim();
  // The comment steps in only when the reason is null or left out, not when it is an empty string.
  // Since next holds changes alone, a comment that was already on the row does not pass for a
  // reason.
  return readReason(input.reason ?? next.comment);
}

/**
 * Supplies the values a new row gets for whatever the request leaves out. A function, so that rows
 * do not share the aliases and files arrays.
 */
const blankItem = (id: string): Item => ({
  id,
  name: "",
  category: "camera",
  qty: 1,
  status: "working",
  comment: "",
  repairQty: 0,
  repairNote: "",
  price: null,
  priceSource: "",
  pricedAt: 0,
  serial: "",
  aliases: [],
  files: [],
});

function addItem(call: Call, city: City): StockItemReply {
  demandOpen(city);
  const blank = blankItem("");
  // The name is read here in its own right: changesOf would take a missing one as unchanged and
  // keep the blank's empty name. The other changes are differences from the blank, so laid over it
  // they give a complete row.
  const record = { ...blank, name: readName(call.input.name), ...changesOf(call, blank) };
  // The id is taken once all input has been read, so a refused request gets no id and adds no row.
  record.id = newId(call.world);
  inventoryOf(city).items.push(record);
  itemTrail.created(call, { city, record }, { action: "inventory.upsert" });
  return itemReply(call, { city, record });
}

export function changeItem(call: Call, found: InCity<Item>): StockItemReply {
  const { city, record } = found;
  const next = changesOf(call, record);
  const fields = Object.keys(next);
  // The status that counts is the one after the change. Sending a working row to repair with a
  // number and a note passes in a closed city; bringing it back to working does not, nor does a
  // new comment along with the repair.
  const isRepairAlone =
    (next.status ?? record.status) === "repair" && fields.every((field) => REPAIR_FIELDS.includes(field));
  // A save that changes nothing passes in a closed city too.
  if (fields.length && !isRepairAlone) demandOpen(city);
  // Read before anything is assigned, so a missing reason leaves the row as it was.
  const reason = reasonFor(call, record, next);
  // The assignment is handed over as a callback, so the record still has its old values when the
  // trail is called. Assigning earlier would lose the state before the change.
  itemTrail.changed(call, found, { action: "inventory.upsert", reason }, () => Object.assign(record, next));
  return itemReply(call, found);
}

type Target = { city: City; record?: Item };

/** A row of another city than the named one has moved there, and is no longer this list's. */
function namedTarget(call: Call): Target {
  const { city } = namedCity(call);
  const id = call.input.id ?? "";
  // No id means a new row, and the named city is all that is known of it.
  if (id === "") return { city };
  const found = namedItem(call, id);
  // A queued command gets past this with its row in the other city, so that it can be answered
  // with a conflict instead of a plain 404.
  if (found.city !== city && call.input.offlineProtocol === undefined)
    throw new Refusal(404, "Этой позиции уже нет на складе");
  return found;
}

/**
 * Tells a change from an addition, for the compiler as well: past this check the record is known
 * to exist.
 */
const isKnown = (found: Target): found is InCity<Item> => found.record !== undefined;

export function saveSerial(call: RequestCall, found: InCity<Item>): SerialReply {
  const { city, record } = found;
  const serial = readText(call.input.serial, "Серийный номер", SERIAL_LENGTH).trim();
  // Taken before the change, since the log, the notice and the reply all need the old number after
  // the record has the new one.
  const before = record.serial;
  if (record.category !== "camera") throw new Refusal(422, "Серийный номер есть только у камеры");
  // One row has one serial field, which cannot stand for several pieces.
  if (record.qty > 1) throw new Refusal(422, "Сначала разбей позицию на отдельные корпуса");
  // Sending the same number again is allowed in a closed city.
  if (serial !== before) demandOpen(city);
  const detail = { old: before, new: serial };
  itemTrail.changed(call, { ...found, detail }, { action: "inventory.serial" }, () =>
    Object.assign(record, { serial }),
  );
  // Filling in a number for the first time is no replacement. "A1" to "B2" is one, and so is "A1"
  // to nothing, which the notice shows as a dash.
  const isReplaced = before !== "" && serial !== before;
  if (isReplaced) {
    notify(call, {
      kind: "inventory_serial",
      values: { name: record.name, old: before, new: serial || "—", author: call.account.fullName },
      city,
      route: "inventory",
      audience: isOwner,
    });
  }
  // A twin is reported in the reply and does not stop the save. The search covers this city's
  // cameras that are not written off. An empty number is left out below, or cameras without one
  // would count as twins of each other.
  const isTwin = (item: Item) => item !== record && item.category === "camera" && item.serial.trim() === serial;
  return { ...itemReply(call, found), changed_nonempty: isReplaced, dup: serial !== "" && stockOf(city).some(isTwin) };
}

export const itemWrites = [
  write("POST /api/inventory", {
    who: isManagement,
    find: namedTarget,
    // A new row has no earlier state to be outdated, so the check is for known rows.
    guard: (call, found) => isKnown(found) && demandCurrent(call, found),
    apply: (call, found): StockItemReply => (isKnown(found) ? changeItem(call, found) : addItem(call, found.city)),
    offline: [
      {
        name: "inventory.upsert",
        // Both operations share one name, and this condition sets the addition apart from the
        // change of an existing row.
        when: ({ id = "" }) => id === "",
        // A new row has no id yet, so its command is filed under the city.
        entityKey: ({ city }) => `inventory:${city.code}`,
        baseline: newItemBaseline,
        conflictCode: CONFLICT,
        comesDirectly: true,
      },
      {
        name: "inventory.upsert",
        entityKey: ({ record }) => record?.id ?? "",
        baseline: (found) => (isKnown(found) ? itemBaseline(found) : null),
        lastChange: ({ record }, call) => (record ? itemTrail.lastChange(call, record.id) : {}),
        conflictCode: CONFLICT,
        comesDirectly: true,
      },
    ],
  }),
  write("POST /api/inventory/:id/serial", {
    who: isManagement,
    find: namedItem,
    guard: demandCurrent,
    apply: saveSerial,
    offline: { ...itemEntity, name: "inventory.serial" },
  }),
  write("POST /api/inventory/:id/cancel", {
    who: isManagement,
    find: namedItem,
    guard: demandCurrent,
    apply(call, found) {
      demandOpen(found.city);
      // Read before the flag is set, so that a refusal leaves the row in the stock.
      const reason = readReason(call.input.reason);
      // The row stays in the city's items, but stockOf passes it over from now on. A second
      // attempt therefore finds nothing and gets a 404.
      found.record.isWrittenOff = true;
      itemTrail.removed(call, found, { action: "inventory.delete", reason });
      return { ok: true, id: found.record.id };
    },
    offline: { ...itemEntity, name: "inventory.writeoff" },
  }),
];
