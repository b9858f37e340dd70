// What the rest of the server reads from the schedule: free places, calls still to make, and who comes.
import type { OpenSlot } from "../../contracts/shifts";
import { mondayOf, weekdayIndex } from "../../lib/domain/calendar";
import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { COMING_STATUSES, hasOpenCall, isUnanswered } from "../../lib/domain/shift-board";
import type { Offer } from "../day-plan/sources";
import type { City } from "../ground/world";
import { bookedEmployee, inBoardOrder, type Slot, slotsOn, weekOf } from "./records";

const GIVEN_UP = ["rescheduled", "quit", "no_show"];

const wallClockOf = ({ timezone, world }: City) => cityWallClock(timezone, new Date(world.now()));

/** Looks at the city's clock once, for as many cells as are asked about. */
function tellsAhead(city: City): (date: string, time: string) => boolean {
  const now = wallClockOf(city);
  return (date, time) => `${date} ${time}` > `${now.date} ${now.time}`;
}

export function isAhead(city: City, date: string, time: string): boolean {
  return tellsAhead(city)(date, time);
}

export const holdsPlace = ({ status }: Pick<Slot, "status">) => !GIVEN_UP.includes(status);

/** The cells of a day that are still ahead in the city, and whose norm exceeds the places held. */
export function openCellsOn(city: City, date: string): (OpenSlot & { free: number })[] {
  const isStillAhead = tellsAhead(city);
  return weekOf(city, mondayOf(date))
    .norm.filter(({ weekday, slotTime }) => weekday === weekdayIndex(date) && isStillAhead(date, slotTime))
    .map(({ slotTime, capacity }) => {
      const held = slotsOn(city, date).filter((slot) => slot.time === slotTime && holdsPlace(slot));
      return { slotDate: date, slotTime, free: capacity - held.length };
    })
    .filter(({ free }) => free > 0)
    .sort((one, other) => one.slotTime.localeCompare(other.slotTime));
}

function todayAndTomorrow(city: City): string[] {
  const { date } = wallClockOf(city);
  return [date, addDaysIso(date, 1)];
}

/** Today's and tomorrow's places that nobody has taken. */
export function freePlaceCount(city: City): number {
  return sumOf(
    todayAndTomorrow(city).flatMap((date) => openCellsOn(city, date)),
    ({ free }) => free,
  );
}

/** Today's and tomorrow's bookings that are still ahead, and whose call has not ended in a yes or a no. */
export function uncalledCount(city: City): number {
  const slots = todayAndTomorrow(city).flatMap((date) => slotsOn(city, date));
  const isUncalled = (slot: Slot) => holdsPlace(slot) && !COMING_STATUSES.includes(slot.status);
  const isStillAhead = tellsAhead(city);
  return slots.filter((slot) => isUncalled(slot) && isStillAhead(slot.date, slot.time)).length;
}

/** By employee, their first arrival of the day: of those that they have confirmed, else of all that still stand. */
export function bookingsOn(city: City, date: string): Map<string, Slot> {
  const rankOf = ({ status }: Slot) => Number(isUnanswered(status)) * 2 + Number(hasOpenCall(status));
  const bookings = new Map<string, Slot>();
  const standing = inBoardOrder(slotsOn(city, date)).filter(holdsPlace);
  for (const slot of standing.sort((one, other) => rankOf(one) - rankOf(other))) {
    // Whoever left the city or the work today may have come before that.
    const employeeId = bookedEmployee(city, slot);
    if (employeeId && !bookings.has(employeeId)) bookings.set(employeeId, slot);
  }
  return bookings;
}

/** For the day plan: everybody with a card who has confirmed, with their first arrival of the day. */
export function scheduleOffers(city: City, date: string): Offer[] {
  return [...bookingsOn(city, date)]
    .filter(([, { status }]) => COMING_STATUSES.includes(status))
    .map(([employeeId, { time }]) => ({ kind: "schedule", employeeId, start: time, end: "", locationName: "" }));
}

/** Nobody is hired for a day that is further away. */
export const DAYS_TO_BOOK = 14;

/** The first place that somebody holds from that date on. */
export function firstBooking(city: City, employeeId: string, from: string): Slot | undefined {
  const isTheirs = (slot: Slot) => holdsPlace(slot) && bookedEmployee(city, slot) === employeeId;
  for (let day = 0; day < DAYS_TO_BOOK; day++) {
    const slot = inBoardOrder(slotsOn(city, addDaysIso(from, day))).find(isTheirs);
    if (slot) return slot;
  }
  return undefined;
}
