// Named equipment: single pieces that people take home. Issue, return and write-off are the only ways in and out.
import type {
  EquipmentKind,
  EquipmentReply,
  EquipmentStatus,
  EquipmentWriteReply,
  InventoryUnit,
} from "../../contracts/inventory";
import { EQUIP_KINDS, EQUIP_STATUSES } from "../../lib/domain/stock-tables";
import { asText } from "../../lib/parse";
import { type AuditNote, auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandRevision, readReason, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { isManagement, namedCity, seesCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, World } from "../ground/world";
import { cardOf } from "../team/cards";
import { demandOpen } from "./access";
import { codeOf, readName } from "./item-writes";
import { readPrice } from "./items";
import { everyUnit, type InCity, type Unit, unitsOf } from "./records";

/**
 * The employee statuses a piece may be issued to; the issue command refuses the others with 422.
 */
const WORKING = ["active", "intern"];
const GONE = "Этой техники уже нет в списке";

/** Wherever the person is now: they may have moved since. */
function holderName(world: World, { employeeId }: Unit): string {
  // No holder, no card and an empty full name all end as an empty string, so callers never meet
  // undefined.
  return (employeeId && cardOf(world, employeeId)?.employee.fullName) || "";
}

/**
 * Takes `employeeId` and `isWrittenOff` out and passes on everything else, so a field added to
 * `Unit` reaches the client unless it is removed here too. The holder goes out as a name worked
 * out at the time of reading.
 */
function unitRecord({ city, record }: InCity<Unit>): InventoryUnit {
  const { employeeId, isWrittenOff, ...unit } = record;
  return { ...unit, holder_name: holderName(city.world, record) };
}

export const unitTrail = auditTrail<InCity<Unit>>({
  entity: "equipment",
  right: isManagement,
  // The cost is stored in whole currency units and told here in hundredths. Rounding removes the
  // floating-point tail, so 19.99 becomes 1999. The holder appears among the fields by name, and
  // in the target by id as well, but only while there is one.
  describe({ city, record }) {
    const { id, name, kind, serial, cost, note, status, employeeId } = record;
    const holder = holderName(city.world, record);
    return {
      id,
      city,
      fields: { name, kind, serial, costMinor: Math.round(cost * 100), note, status, holder_name: holder },
      target: {
        route: "equipment",
        recordLabel: name,
        ...(employeeId && { employeeId, employeeName: holder }),
      },
      detail: { name, kind, currency: city.currencyCode },
    };
  },
});

/**
 * Looks through the cities this account may see and takes the first match. A piece in a city out
 * of sight gets the same 404 as an unknown id, so the answer does not tell the two apart.
 */
function namedUnit({ world, account, input }: Call): InCity<Unit> {
  for (const city of world.cities) {
    const record = seesCity(account, city) && unitsOf(city).find(({ id }) => id === asText(input.id));
    if (record) return { city, record };
  }
  throw new Refusal(404, GONE);
}

/**
 * A new piece starts at revision 1, and a recorded change or a write-off adds one. The last change
 * goes along with both revisions so that the refusal can draw on it.
 */
function demandSeen(call: Call, { id, revision }: Unit): void {
  const message = "Карточка изменена на другом устройстве. Проверь её и повтори";
  demandRevision(call.input.revision, revision, message, unitTrail.lastChange(call, id));
}

type Target = { city: City; record?: Unit };

/**
 * An empty id means a new piece and leaves `record` undefined, which `saveUnit` takes as the sign
 * to create. A given id has to be in the named city, or the request ends with 404.
 */
function namedTarget(call: Call): Target {
  const { city } = namedCity(call);
  const id = asText(call.input.id);
  const record = unitsOf(city).find((unit) => unit.id === id);
  if (id && !record) throw new Refusal(404, GONE);
  return { city, record };
}

/**
 * The assignment runs inside the callback, so the trail decides when it happens and can describe
 * the piece on both sides of it. The revision grows only if the trail reports a change. The reply
 * is built last, from the same record, and so shows the new values and revision.
 */
function changeUnit(call: Call, found: InCity<Unit>, note: AuditNote, next: Partial<Unit>): EquipmentWriteReply {
  const { record } = found;
  if (unitTrail.changed(call, found, note, () => Object.assign(record, next))) record.revision += 1;
  return { ok: true, id: record.id, item: unitRecord(found) };
}

/** Only repair keeps a holder, who gets the piece back from there. */
function readStatus(value: unknown, record: Unit): Partial<Unit> {
  const status = value === undefined ? record.status : codeOf<EquipmentStatus>(value, EQUIP_STATUSES, "Статус");
  // An unchanged status yields no fields, so `employeeId` is left alone. This lets a form for an
  // issued piece send "issued" back with an edited note without meeting the refusal below or
  // losing the holder.
  if (status === record.status) return {};
  if (status === "issued") throw new Refusal(422, "Технику выдают кнопкой «Выдать»: нужно указать, кому");
  if (status === "written_off") throw new Refusal(422, "Технику списывают кнопкой «Списать»: нужна причина");
  return { status, employeeId: status === "repair" ? record.employeeId : "" };
}

/**
 * Creates or edits by whether a record was found. Every field is read and checked before anything
 * is stored, so a refused field leaves the list as it was.
 */
export function saveUnit(call: Call, { city, record }: Target): EquipmentWriteReply {
  const { input } = call;
  const blank: Unit = {
    id: "",
    name: "",
    kind: "camera",
    serial: "",
    cost: 0,
    note: "",
    status: "in_stock",
    employeeId: "",
    revision: 0,
  };
  const known = record ?? blank;
  // A field left out of the input keeps its known value, except that a new piece must always pass
  // `readName`. The status is read only for an existing piece, so a new one starts in stock with
  // nobody holding it. A cleared cost is kept as 0.
  const next: Partial<Unit> = {
    name: record && input.name === undefined ? record.name : readName(input.name),
    kind: input.kind === undefined ? known.kind : codeOf<EquipmentKind>(input.kind, EQUIP_KINDS, "Тип"),
    serial: input.serial === undefined ? known.serial : readText(input.serial, "Серийный номер", 80).trim(),
    cost: input.cost === undefined ? known.cost : (readPrice(input.cost, "Стоимость") ?? 0),
    note: input.note === undefined ? known.note : readText(input.note, "Заметка", 1000),
    ...(record && readStatus(input.status, record)),
  };
  const changed = Object.keys(next).filter((field) => next[field as keyof Unit] !== known[field as keyof Unit]);
  // Sending a piece to repair is allowed while the city is closed, but only with no other edit.
  // Repair keeps the holder, so for an issued piece `changed` is just the status and the check is
  // skipped. With a new note as well it is note and status, and the city must be open. A save that
  // changes nothing does not need an open city either.
  const isRepairAlone = next.status === "repair" && changed.every((field) => field === "status");
  if (changed.length && !isRepairAlone) demandOpen(city);
  if (record) return changeUnit(call, { city, record }, { action: "equipment.upsert" }, next);
  // The order of the spreads matters: the blank fills the gaps, the input overrides it, and the id
  // and the first revision come last.
  const added: Unit = { ...blank, ...next, id: newId(call.world), revision: 1 };
  everyUnit(city).push(added);
  unitTrail.created(call, { city, record: added }, { action: "equipment.upsert" });
  return { ok: true, id: added.id, item: unitRecord({ city, record: added }) };
}

export const unitRoutes = [
  read("GET /api/equipment", {
    who: isManagement,
    find: namedCity,
    reply(_call, { city }): EquipmentReply {
      const units = unitsOf(city);
      const totals: Partial<Record<EquipmentStatus, number>> = {};
      // Each record is one piece, so every unit adds 1, where the stock adds up quantities.
      for (const { status } of units) totals[status] = (totals[status] ?? 0) + 1;
      return { ok: true, city: city.code, items: units.map((record) => unitRecord({ city, record })), totals };
    },
  }),
  write("POST /api/equipment", {
    who: isManagement,
    find: namedTarget,
    // A new piece has no record yet, and so no revision to compare.
    guard: (call, { record }) => record && demandSeen(call, record),
    apply: saveUnit,
  }),
  write("POST /api/equipment/:id/issue", {
    who: isManagement,
    find: namedUnit,
    apply(call, found): EquipmentWriteReply {
      const { city, record } = found;
      demandOpen(city);
      // Only a piece in stock can go out, so a second issue of the same piece finds it "issued"
      // and ends with 409.
      if (record.status !== "in_stock") throw new Refusal(409, "Выдать можно только технику со склада");
      // The person is looked up in the city that holds the piece, so an employee of another city
      // is refused like an unknown id.
      const person = city.employees.find(({ id }) => id === asText(call.input.employee_id));
      if (!person || !WORKING.includes(person.status))
        throw new Refusal(422, "Выдать можно только работающему сотруднику этого города");
      const reason = readText(call.input.note, "Заметка", 1000).trim();
      return changeUnit(
        call,
        found,
        { action: "equipment.issue", reason },
        { status: "issued", employeeId: person.id },
      );
    },
  }),
  // Also while the city is closed: what somebody brings back must not stay on their name.
  write("POST /api/equipment/:id/return", {
    who: isManagement,
    find: namedUnit,
    settlesDebts: true,
    guard: (call, { record }) => demandSeen(call, record),
    apply(call, found): EquipmentWriteReply {
      const { employeeId, status } = found.record;
      if (!employeeId) throw new Refusal(409, "Эта техника никому не выдана");
      // The holder decides whether there is anything to return, not the status. An issued piece
      // goes back to stock, while one in repair stays in repair and only loses its holder.
      const next = { status: status === "issued" ? "in_stock" : status, employeeId: "" };
      return changeUnit(call, found, { action: "equipment.return" }, next);
    },
  }),
  write("POST /api/equipment/:id/cancel", {
    who: isManagement,
    find: namedUnit,
    guard: (call, { record }) => demandSeen(call, record),
    apply(call, found): EquipmentWriteReply {
      const { city, record } = found;
      demandOpen(city);
      // The narrower case comes first, because the next check would also catch a piece in repair
      // and give advice that does not fit it.
      if (record.employeeId && record.status === "repair")
        throw new Refusal(409, "Техника числится за сотрудником. Сначала поставь ей статус «На складе»");
      if (record.employeeId) throw new Refusal(409, "Техника на руках. Сначала прими возврат");
      const reason = readReason(call.input.reason);
      // The record is marked rather than taken out of the list. This goes past `changeUnit`, so
      // the revision is raised here by hand. The reason is read before it, so a refused reason
      // leaves the piece unmarked.
      Object.assign(record, { isWrittenOff: true, revision: record.revision + 1 });
      unitTrail.removed(call, found, { action: "equipment.delete", reason });
      return { ok: true, id: record.id, item: unitRecord(found) };
    },
  }),
];
