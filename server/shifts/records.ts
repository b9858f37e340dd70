import type { ShiftSlot, ShiftTemplate, ShiftTemplateCell } from "../../contracts/shifts";
import { mondayOf } from "../../lib/domain/calendar";
import { datesOfWeek, employeeBooked } from "../../lib/domain/shift-board";
import { auditTrail } from "../ground/audit";
import { readDate } from "../ground/fields";
import { cityRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import { type City, cardOfPerson } from "../ground/world";
import { seededDates, seedNorm, seedSlots, seedTemplates } from "./seed";

export interface Slot {
  id: string;
  date: string;
  time: string;
  name: string;
  phone: string;
  status: string;
  employeeId: string;
  /** What it said before its person left the city or the work, for the case that they come back. */
  statusBefore?: string;
  revision: number;
}

export interface Template extends Omit<ShiftTemplate, "_offlineCurrent"> {
  revision: number;
}

interface Week {
  /** How many people are needed when. Bookings are not held to it; photographers' requests are. */
  norm: ShiftTemplateCell[];
  normRevision: number;
  /** Raised by every change of a slot. */
  revision: number;
}

const daysOf = cityRecords("shifts.days", () => new Map<string, Slot[]>());
/** By person and time, what somebody else took off the board while it was ahead: whoever was to come has to learn of it. */
export const calledOffIn = cityRecords("shifts.calledOffIn", () => new Map<string, Slot>());
const weeksOf = cityRecords("shifts.weeks", () => new Map<string, Week>());
export const templatesOf = cityRecords("shifts.templates", (city): Template[] => seedTemplates(city));

/** Seeded day by day, because Home asks every city for two days only. Changed in place. */
export function slotsOn(city: City, date: string): Slot[] {
  const slots = daysOf(city).get(date) ?? seedSlots(city, date);
  daysOf(city).set(date, slots);
  return slots;
}

export function weekOf(city: City, monday: string): Week {
  const week = weeksOf(city).get(monday) ?? { norm: seedNorm(city, monday), normRevision: 0, revision: 0 };
  weeksOf(city).set(monday, week);
  return week;
}

export function inBoardOrder(slots: readonly Slot[]): Slot[] {
  return slots.toSorted((one, other) => `${one.date} ${one.time}`.localeCompare(`${other.date} ${other.time}`));
}

export function slotsOfWeek(city: City, monday: string): Slot[] {
  return inBoardOrder(datesOfWeek(monday).flatMap((date) => slotsOn(city, date)));
}

/** Those of the days that have been read: nobody can know the id of any other. */
export function knownSlots(city: City): Slot[] {
  return [...daysOf(city).values()].flat();
}

/** Also those of the seeded days that nobody has read yet. */
export function everySlot(city: City): Slot[] {
  for (const date of seededDates(city)) slotsOn(city, date);
  return knownSlots(city);
}

export function employeeNamed(city: City, booked: Pick<Slot, "name" | "phone">): string {
  return employeeBooked(city.employees, ({ fullName }) => fullName, booked);
}

/** A newcomer is often booked before they have a card, or on one that was deleted and made anew. */
export function bookedEmployee(city: City, slot: Slot): string {
  return cardOfPerson(city, slot.employeeId)?.id ?? employeeNamed(city, slot);
}

/** Any day names its week. */
export function readWeek(value: unknown): string {
  return mondayOf(readDate(value));
}

export function slotRow({ id, date, time, name, phone, status, employeeId }: Slot): ShiftSlot {
  return { id, slot_date: date, slot_time: time, name, phone, status, employee_id: employeeId };
}

export const slotTrail = auditTrail<{ city: City; slot: Slot }>({
  entity: "shift_slot",
  right: isManagement,
  unlogged: ["statusBefore"],
  describe({ city, slot: { id, revision, statusBefore, ...fields } }) {
    const { date: businessDate, employeeId, name: employeeName } = fields;
    return { id, city, fields, target: { route: "shifts", businessDate, employeeId, employeeName } };
  },
});
