// The managers' week: its read and the commands on slots.
import type { ShiftWeekReply } from "../../contracts/shifts";
import { cityClock } from "../../lib/dom/clock";
import { mondayOf } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { cityDateIso, parseTimestamp } from "../../lib/domain/dates";
import { datesOfWeek, isUnanswered, SHIFT_STATUSES, SHIFT_TIMES } from "../../lib/domain/shift-board";
import { asText } from "../../lib/parse";
import { auditLog } from "../ground/audit";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readChoice, readDate, readPhone, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { isManagement, ownCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { addSlot, changeSlot, removeSlots, SLOT_CONFLICT, type SlotFields, WITHDRAWAL } from "./bookings";
import {
  employeeNamed,
  everySlot,
  inBoardOrder,
  knownSlots,
  readWeek,
  type Slot,
  slotRow,
  slotsOfWeek,
  slotTrail,
  weekOf,
} from "./records";
import { findWeek, normBaseline } from "./templates";

/** A save without an id finds only its city. */
type MaybeSlot = { city: City; slot?: Slot };

const who = isManagement;
/**
 * The statuses that a manager may give. That of an unanswered request is not among them, so
 * readFields has to admit it separately.
 */
const CALL_STATUSES: readonly string[] = SHIFT_STATUSES.map(({ code }) => code);

const slotBaseline = (slot: Slot) => ({ ...slotRow(slot), revision: slot.revision });
/**
 * Sends the baseline along with the row. It is the same value that slotEntity works out later, so
 * the two can be compared when a change arrives.
 */
const leasedRow = (slot: Slot) => ({ ...slotRow(slot), _offlineCurrent: slotBaseline(slot) });

/**
 * Takes the whole week unless the caller passes a selection. The revision is the week's in both
 * cases.
 */
function baselineOf(city: City, monday: string, slots = slotsOfWeek(city, monday)) {
  return { rows: slots.map(slotBaseline), auditRevision: weekOf(city, monday).revision };
}

/** Today's count until the day ends, as they do in the week that shows them. */
function requestsElsewhere(city: City, monday: string): Slot[] {
  const shown = datesOfWeek(monday);
  const today = cityDateIso(city.timezone, new Date(city.world.now()));
  // Compares ISO dates as text, with today taken in the city's time zone and not the server's.
  const isAsked = ({ date, status }: Slot) => isUnanswered(status) && date >= today;
  // Requests of the shown week are left out, since the reply already has them among its slots.
  return inBoardOrder(everySlot(city).filter((slot) => isAsked(slot) && !shown.includes(slot.date)));
}

function slotById(city: City, id: unknown): Slot | undefined {
  return knownSlots(city).find((slot) => slot.id === asText(id));
}

/** By whom and when: its photographer may have withdrawn the request while a manager was confirming it. */
function slotGone({ world, input }: Call, { code, timezone }: City): Refusal {
  const id = asText(input.id);
  // Takes the newest entry for this id in this city that left nothing behind, which is its
  // removal.
  const removal = auditLog(world).findLast(
    ({ entity, entityId, city, after }) => entity === "shift_slot" && entityId === id && city === code && !after,
  );
  const gone = "Эта запись уже удалена";
  // Without an entry in the log the answer has no name or time, but it carries the same conflict
  // code.
  if (!removal) return conflict(gone, { code: SLOT_CONFLICT });
  // The action alone tells a withdrawn request from a slot that was deleted.
  const what = removal.action === WITHDRAWAL ? "Заявка отозвана" : gone;
  const { day, time } = cityClock(timezone, parseTimestamp(removal.ts) ?? undefined);
  return conflict(`${what} · ${day} ${time} · ${removal.actor.fullName}`, { code: SLOT_CONFLICT });
}

function findSlot(call: Call) {
  const city = ownCity(call, call.input.city);
  const slot = slotById(city, call.input.id);
  // A missing slot is answered as a conflict, because the caller may be acting on a week read
  // before somebody removed it.
  if (!slot) throw slotGone(call, city);
  return { city, slot };
}

function findSelection(call: Call) {
  const city = ownCity(call, call.input.city);
  const { ids } = call.input;
  if (!Array.isArray(ids) || !ids.length) throw new Refusal(400, "Не выбрано ни одной смены");
  // Repeated ids collapse into one. Ids that no longer exist are passed over without an error, so
  // fewer slots than asked for can come back, or none.
  const wanted = new Set(ids.map((id) => asText(id)));
  return { city, slots: inBoardOrder(knownSlots(city).filter(({ id }) => wanted.has(id))) };
}

/** What the body leaves out keeps its value. A request's status can be kept, but never given. */
function readFields(city: City, input: Body, before?: Slot): SlotFields {
  // Null counts as left out too, because ?? falls through on both null and undefined.
  const name = readText(input.name ?? before?.name, "Имя").trim();
  if (!name) throw new Refusal(400, "Укажи имя");
  const phone = readPhone(input.phone ?? before?.phone, before?.phone);
  const status = input.status ?? before?.status ?? "confirmed";
  // The link to an employee survives as long as the name's key stays the same, so a new phone
  // alone does not break it. Another name drops the link, and employeeNamed looks for a match by
  // name and phone.
  const keptLink = before && nameKey(before.name) === nameKey(name) ? before.employeeId : "";
  // An existing slot keeps its date, whatever slot_date says. Its present status is added to the
  // permitted ones, so a request can be edited without being answered, while a new slot may only
  // take one of CALL_STATUSES.
  return {
    date: before?.date ?? readDate(input.slot_date),
    time: readChoice(input.slot_time ?? before?.time, "Время", SHIFT_TIMES),
    name,
    phone,
    status: readChoice(status, "Статус", before ? [...CALL_STATUSES, before.status] : CALL_STATUSES),
    employeeId: keptLink || employeeNamed(city, { name, phone }),
  };
}

/**
 * Shared by the update and the delete, which both come with a slot that findSlot has found. The
 * cases without a slot are there for the type, since creating uses the same find as updating.
 */
const slotEntity = {
  entityKey: ({ slot }: MaybeSlot) => `slot:${slot?.id}`,
  baseline: ({ slot }: MaybeSlot) => slot && slotBaseline(slot),
  lastChange: ({ slot }: MaybeSlot, call: Call) => (slot ? slotTrail.lastChange(call, slot.id) : {}),
  conflictCode: SLOT_CONFLICT,
};

export const boardRoutes = [
  read("GET /api/shift-slots", {
    who,
    find: findWeek,
    // The week's own slots carry their baselines, while requests from other weeks come as plain
    // rows. The capacity has a baseline of its own, apart from that of the slots.
    reply: (call, { city, monday }): ShiftWeekReply => ({
      ok: true,
      city: city.code,
      weekStart: monday,
      slots: slotsOfWeek(city, monday).map(leasedRow),
      requestsElsewhere: requestsElsewhere(city, monday).map(slotRow),
      offlineOperations: leaseOf(call, city),
      offlineCurrent: baselineOf(city, monday),
      offlineCapacityCurrent: normBaseline(city, monday),
    }),
  }),
  write("POST /api/shift-slots", {
    who,
    // An id makes this an update, and findSlot refuses if the slot is gone. Without an id only the
    // city is settled, and apply adds the slot.
    find: (call: Call): MaybeSlot => (call.input.id ? findSlot(call) : { city: ownCity(call, call.input.city) }),
    offline: [
      { ...slotEntity, name: "shift.slot.update", when: ({ id }) => Boolean(id) },
      {
        name: "shift.slot.create",
        // The opposite of the condition above, so exactly one of the two commands fits a body.
        when: ({ id }) => !id,
        entityKey: ({ city }, { input }) => `slots:${city.code}:${readWeek(input.slot_date)}`,
        // What a colleague did elsewhere in the week is no reason to refuse a booking.
        baseline: null,
        conflictCode: SLOT_CONFLICT,
        // The new slot has no baseline before apply has run, so it is looked up afterwards by the
        // id from the reply.
        created({ id }, call) {
          const slot = slotById(ownCity(call, call.input.city), id);
          return slot && slotBaseline(slot);
        },
      },
    ],
    apply(call, { city, slot: existing }) {
      // All fields are read before anything is written, so refused input leaves the slot as it
      // was.
      const fields = readFields(city, call.input, existing);
      if (existing) changeSlot(call, city, existing, fields);
      // For an update the reply is built from the object found earlier, so it relies on changeSlot
      // altering that object in place.
      const slot = existing ?? addSlot(call, city, fields, "shift_slot.create");
      return { ok: true, id: slot.id, slot: leasedRow(slot) } as const;
    },
  }),
  write("DELETE /api/shift-slots/:id", {
    who,
    find: findSlot,
    offline: { ...slotEntity, name: "shift.slot.delete" },
    apply: (call: Call, { city, slot }: Required<MaybeSlot>) => ({
      ok: true,
      deleted: removeSlots(call, city, [slot], "shift_slot.delete"),
    }),
  }),
  write("POST /api/shift-slots/bulk-delete", {
    who,
    find: findSelection,
    offline: {
      name: "shift.slot.bulk-delete",
      entityKey: ({ city }) => `slots-selected:${city.code}`,
      // Holds only the chosen rows, with the revision of the week of the first one in board order.
      // A selection should therefore stay within one week. If none of the chosen slots exists any
      // more, there is no baseline.
      baseline: ({ city, slots }) => (slots[0] ? baselineOf(city, mondayOf(slots[0].date), slots) : null),
      conflictCode: SLOT_CONFLICT,
    },
    // Slots that vanished earlier were already dropped by findSelection, so an outdated selection
    // still removes the rest.
    apply: (call, { city, slots }) => ({ ok: true, deleted: removeSlots(call, city, slots, "shift_slot.delete") }),
  }),
  write("POST /api/shift-slots/clear-week", {
    who,
    find: findWeek,
    offline: {
      name: "shift.slot.clear-week",
      entityKey: ({ city, monday }) => `slots:${city.code}:${monday}`,
      // Covers every slot of the week, unlike a creation, which has no baseline: a colleague's
      // booking changes these rows and so counts here.
      baseline: ({ city, monday }) => baselineOf(city, monday),
      conflictCode: SLOT_CONFLICT,
    },
    // The slots are read again at this point, so the command removes what the week holds now. The
    // action has its own name, which tells a cleared week from single deletions in the log.
    apply: (call, { city, monday }) => ({
      ok: true,
      deleted: removeSlots(call, city, slotsOfWeek(city, monday), "shift_slot.clear_week"),
    }),
  }),
];
