// A photographer's side of the week: open places, and asking for one or taking the request back.
import type { OpenSlotsReply, ShiftSlot } from "../../contracts/shifts";
import { datesOfWeek, REQUESTED, SHIFT_TIMES } from "../../lib/domain/shift-board";
import { asRecord, asText } from "../../lib/parse";
import { planOf } from "../day-plan/plans";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readChoice, readDate } from "../ground/fields";
import { Refusal } from "../ground/http";
import { scopedReceipt } from "../ground/offline/receipts";
import { isPhotographer } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { type Cabinet, cabinetRead, cabinetWrite, findCabinet, mayOpenCabinet } from "../portal/photographer";
import { addSlot, removeSlots, type SlotFields, twinOf, WITHDRAWAL } from "./bookings";
import { holdsPlace, openCellsOn } from "./places";
import { bookedEmployee, calledOffIn, knownSlots, readWeek, type Slot, slotRow, slotsOfWeek } from "./records";

/**
 * The refusals below and the offline writes share this code, so a client recognises a lost race in
 * the same way on both paths.
 */
const conflictCode = "SHIFT_REQUEST_CONFLICT";

/** A preview writes as the manager. That is a mistake and no lost right, which would erase the device's saved reads. */
export const ownWrite = {
  who: mayOpenCabinet,
  find(call: Call): Cabinet {
    if (!isPhotographer(call.account)) throw new Refusal(400, cabinetWrite.refusal);
    return findCabinet(call);
  },
};

/**
 * Serves as the fields to store and also as a probe for twinOf. Because employeeId is filled, a
 * slot that has an id of its own is compared by id, and the name counts only for slots without
 * one.
 */
function requestOf({ employee }: Cabinet, date: string, time: string): SlotFields {
  return { date, time, name: employee.fullName, phone: employee.phone, status: REQUESTED, employeeId: employee.id };
}

/** A manager may take somebody out of the day's plan and leave the booking on the board. */
function isOffInPlan(city: City, employeeId: string, { date }: Slot): boolean {
  // One person can have several rows in a plan, and a single one that still stands keeps the
  // booking. The length check is needed because every() is true of an empty list: without it a
  // person who is not in the plan at all would count as taken out.
  const rows = planOf(city, date).rows.filter((row) => row.employeeId === employeeId);
  return rows.length > 0 && rows.every(({ outcome }) => outcome === "cancelled" || outcome === "replaced");
}

/**
 * Goes through bookedEmployee and not the stored employeeId, so a booking typed by name before the
 * card existed is found too. Slots whose status gives the place up are left out.
 */
function standingSlots({ city, employee }: Cabinet, monday: string): Slot[] {
  return slotsOfWeek(city, monday).filter((slot) => bookedEmployee(city, slot) === employee.id && holdsPlace(slot));
}

/**
 * Splits the standing slots by the same test as calledOffSlots does, so that one booking shows up
 * either here or there and not in both.
 */
function ownSlots(cabinet: Cabinet, monday: string): ShiftSlot[] {
  const { city, employee } = cabinet;
  return standingSlots(cabinet, monday)
    .filter((slot) => !isOffInPlan(city, employee.id, slot))
    .map(slotRow);
}

/** Without those at whose time the person is booked again. */
function calledOffSlots(cabinet: Cabinet, monday: string): ShiftSlot[] {
  const { city, employee } = cabinet;
  const dates = datesOfWeek(monday);
  // The map keeps entries after a new booking is made, so they are hidden here while a twin
  // exists. For example, 17:00 is called off and then booked again: twinOf finds the new slot and
  // the notice disappears; if that one is removed too, it returns.
  const deleted = [...calledOffIn(city).values()].filter(
    (slot) => dates.includes(slot.date) && bookedEmployee(city, slot) === employee.id && !twinOf(city, slot),
  );
  const offInPlan = standingSlots(cabinet, monday).filter((slot) => isOffInPlan(city, employee.id, slot));
  return [...deleted, ...offInPlan].map(slotRow);
}

function openSlotsReply({ input }: Call, cabinet: Cabinet): OpenSlotsReply {
  const { city, employee } = cabinet;
  const monday = readWeek(input.week);
  // The filter on openSlots drops cells in which this person has a booking of any status, even one
  // that gave its place up, because enrol would refuse them there.
  return {
    ok: true,
    offlineWriteProtocol: 1,
    employeeId: employee.id,
    city: city.code,
    weekStart: monday,
    timeZone: city.timezone,
    openSlots: datesOfWeek(monday)
      .flatMap((date) => openCellsOn(city, date))
      .filter(({ slotDate, slotTime }) => !twinOf(city, requestOf(cabinet, slotDate, slotTime)))
      .map(({ slotDate, slotTime }) => ({ slotDate, slotTime })),
    mine: ownSlots(cabinet, monday),
    calledOff: calledOffSlots(cabinet, monday),
  };
}

/**
 * Nothing is awaited between looking for a free place and addSlot, so no other request can take
 * the last place in between.
 */
function enrol(call: Call, cabinet: Cabinet) {
  const { city, employee } = cabinet;
  const request = requestOf(
    cabinet,
    readDate(call.input.slotDate),
    readChoice(call.input.slotTime, "Время", SHIFT_TIMES),
  );
  const held = twinOf(city, request);
  // Asking again for a place that is already held returns the existing slot with dedup, so a
  // repeated call does no harm. A twin that is rescheduled, or that carries no employeeId, falls
  // through to the conflict below.
  if (held?.employeeId === employee.id && holdsPlace(held))
    return { ok: true, dedup: true, slot: slotRow(held) } as const;
  // openCellsOn leaves out times that have passed, times that the norm does not name and full
  // ones, so this one check covers all three. With a capacity of 1 and one slot held, free is 0
  // and the cell is missing.
  if (held || !openCellsOn(city, request.date).some(({ slotTime }) => slotTime === request.time)) {
    throw conflict("На это время свободных мест уже нет", { code: conflictCode });
  }
  return { ok: true, dedup: false, slot: slotRow(addSlot(call, city, request, "shift_slot.request")) } as const;
}

/** Somebody else's slot is answered like one that is gone. */
function findOwnRequest(call: Call): Cabinet & { slot: Slot } {
  // Comes first, so that a preview gets its own refusal before anything is said about the slot.
  const cabinet = ownWrite.find(call);
  const slot = knownSlots(cabinet.city).find(({ id }) => id === asText(call.input.slotId));
  // An unknown id gives undefined, which differs from the person's id as well, so both cases end
  // here.
  if (slot?.employeeId !== cabinet.employee.id) throw conflict("Такой заявки уже нет", { code: conflictCode });
  if (slot.status !== REQUESTED)
    throw conflict("На заявку уже ответили. Отменить её может управляющий", { code: conflictCode });
  return { ...cabinet, slot };
}

const withdrawal = {
  who: ownWrite.who,
  find: findOwnRequest,
  apply(call: Call, { city, slot }: Cabinet & { slot: Slot }) {
    // The action decides what removeSlots does with the called-off note: with WITHDRAWAL it
    // deletes the note for that time, with another action it may write one. With the wrong action
    // people would be told of their own withdrawal.
    removeSlots(call, city, [slot], WITHDRAWAL);
    return { ok: true, deleted: true, slot: slotRow(slot) } as const;
  },
};

/**
 * Reads the row that slotRow builds, so the replies of both enrol and withdrawal must keep a slot
 * with id and employee_id.
 */
const receipt = scopedReceipt(({ reply }) => {
  const { id, employee_id } = asRecord(reply.slot);
  return { slotId: id, employeeId: employee_id };
});

export const requestRoutes = [
  read("GET /api/my/open-slots", { ...cabinetRead, reply: openSlotsReply }),
  read("GET /api/my/shifts", {
    ...cabinetRead,
    reply({ input }, cabinet) {
      const weekStart = readWeek(input.week);
      return { ok: true, city: cabinet.city.code, weekStart, slots: ownSlots(cabinet, weekStart) } as const;
    },
  }),
  write("POST /api/my/enroll", {
    ...ownWrite,
    offline: {
      name: "shift.request",
      protocol: 1,
      // Before the request there is no slot to name, so the key is the person's and the baseline
      // is null.
      entityKey: ({ employee }) => `requests:${employee.id}`,
      baseline: null,
      conflictCode,
      receipt,
    },
    apply: enrol,
  }),
  write("DELETE /api/my/enroll/:slotId", withdrawal),
  write("POST /api/my/enroll/:slotId/withdraw", {
    ...withdrawal,
    offline: {
      name: "shift.withdraw",
      protocol: 1,
      entityKey: ({ slot }) => `slot:${slot.id}`,
      // Name, phone and revision are not part of it, so a change of these alone leaves the
      // baseline as it was.
      baseline: ({ slot: { date, time, status, employeeId } }) => ({
        slotDate: date,
        slotTime: time,
        status,
        employeeId,
      }),
      conflictCode,
      receipt,
    },
  }),
];
