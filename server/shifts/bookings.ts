// The only ways in which a slot changes, whoever asks.
import type { AuditAction } from "../../lib/domain/audit/actions";
import { mondayOf } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { conflict } from "../ground/conflict";
import { newId } from "../ground/records";
import type { Author, City, Employee } from "../ground/world";
import { holdsPlace, isAhead } from "./places";
import { bookedEmployee, calledOffIn, everySlot, knownSlots, type Slot, slotsOn, slotTrail, weekOf } from "./records";

export type SlotFields = Omit<Slot, "id" | "revision">;

export const SLOT_CONFLICT = "SHIFT_SLOT_CONFLICT";
/** The one removal that is its person's own. */
export const WITHDRAWAL = "shift_slot.withdraw";

/** Namesakes with cards of their own are two people. */
function isSamePerson(one: SlotFields, other: SlotFields): boolean {
  return one.employeeId && other.employeeId
    ? one.employeeId === other.employeeId
    : nameKey(one.name) === nameKey(other.name);
}

/** The booking that this person already has in the cell, other than `except`. */
export function twinOf(city: City, fields: SlotFields, except?: Slot): Slot | undefined {
  return slotsOn(city, fields.date).find(
    (slot) => slot !== except && slot.time === fields.time && isSamePerson(slot, fields),
  );
}

function demandNoTwin(city: City, fields: SlotFields, except?: Slot): void {
  if (twinOf(city, fields, except)) throw conflict("Этот человек уже записан на это время", { code: SLOT_CONFLICT });
}

const calledOffKey = (employeeId: string, { date, time }: Slot) => `${employeeId} ${date} ${time}`;

function touchWeek(city: City, { date }: Slot): void {
  weekOf(city, mondayOf(date)).revision += 1;
}

export function addSlot(author: Author, city: City, fields: SlotFields, action: AuditAction): Slot {
  demandNoTwin(city, fields);
  const slot = { ...fields, id: newId(author.world), revision: 1 };
  slotsOn(city, slot.date).push(slot);
  touchWeek(city, slot);
  slotTrail.created(author, { city, slot }, { action });
  return slot;
}

/** Of a slot that its person has not given up themselves. */
function noteCalledOff(city: City, slot: Slot): void {
  const employeeId = bookedEmployee(city, slot);
  if (employeeId && holdsPlace(slot) && isAhead(city, slot.date, slot.time))
    calledOffIn(city).set(calledOffKey(employeeId, slot), slot);
}

export function changeSlot(author: Author, city: City, slot: Slot, fields: SlotFields): void {
  demandNoTwin(city, fields, slot);
  const before = { ...slot, id: newId(author.world) };
  // What is agreed on while somebody is away stands.
  updateSlot(author, city, slot, { ...fields, statusBefore: undefined });
  if (bookedEmployee(city, before) !== bookedEmployee(city, slot)) noteCalledOff(city, before);
}

function updateSlot(author: Author, city: City, slot: Slot, fields: Partial<SlotFields>): void {
  const note = { action: "shift_slot.update" } as const;
  if (!slotTrail.changed(author, { city, slot }, note, () => Object.assign(slot, fields))) return;
  slot.revision += 1;
  touchWeek(city, slot);
}

export function removeSlots(author: Author, city: City, slots: readonly Slot[], action: AuditAction): number {
  for (const slot of slots) {
    const day = slotsOn(city, slot.date);
    day.splice(day.indexOf(slot), 1);
    if (action === WITHDRAWAL) calledOffIn(city).delete(calledOffKey(bookedEmployee(city, slot), slot));
    else noteCalledOff(city, slot);
    touchWeek(city, slot);
    slotTrail.removed(author, { city, slot }, { action });
  }
  return slots.length;
}

/** For a card that was deleted and made anew: its person can take a request back, and does not ask for the place twice. */
export function adoptBookings(city: City, { id }: Employee): void {
  for (const slot of knownSlots(city)) if (slot.employeeId && bookedEmployee(city, slot) === id) slot.employeeId = id;
}

/** For a merge of two cards. Of two bookings at one time the main card's stays, unless only the other holds a place. */
export function moveSlots(city: City, from: Employee, to: Employee): void {
  for (const slot of everySlot(city).filter(({ employeeId }) => employeeId === from.id)) {
    Object.assign(slot, { employeeId: to.id, name: to.fullName });
    const day = slotsOn(city, slot.date);
    const twin = twinOf(city, slot, slot);
    if (!twin) continue;
    // What was agreed on before its person left gives way to what was said since.
    const isOutdated = twin.statusBefore ? !slot.statusBefore : holdsPlace(slot) && !holdsPlace(twin);
    day.splice(day.indexOf(isOutdated ? twin : slot), 1);
  }
}

const DISMISSED = "quit";
/** They may only be lent and come all the same, so it takes a call. */
const MOVED = "prearrange";

/**
 * For somebody who is about to move, to be dismissed (without a `home`) or to come back: nobody counts on a booking that
 * is still ahead in a city that they have left, and back home it is what it was. Whoever comes back without a move
 * leaves no city by it: what was agreed on elsewhere stands.
 */
export function followPerson(author: Author, employeeId: string, home?: City): void {
  const isAtHome = home?.employees.some(({ id }) => id === employeeId);
  for (const city of author.world.cities) {
    for (const slot of everySlot(city)) {
      if (bookedEmployee(city, slot) !== employeeId) continue;
      // Only typed, it would be nobody's once its person is gone.
      slot.employeeId = employeeId;
      if (!isAhead(city, slot.date, slot.time) || (isAtHome && !slot.statusBefore)) continue;
      const statusBefore = slot.statusBefore ?? slot.status;
      if (city === home) updateSlot(author, city, slot, { status: statusBefore, statusBefore: undefined });
      else if (holdsPlace({ status: statusBefore }))
        updateSlot(author, city, slot, { status: home ? MOVED : DISMISSED, statusBefore });
    }
  }
}
