// «Смены»: who is to come when, and what became of the call.
import { SHIFT_TIMES } from "../../../lib/domain/shift-board";
import type { World } from "../../../server/ground/world";
import { bookingFact, movedFacts } from "../facts-office";
import type { Person } from "../person";
import type { Action } from "./hands";

async function noteStatus(me: Person): Promise<void> {
  await me.goTo("shifts");
  const { row, id } = await me.any("[data-status-caret]", "data-id");
  await me.press(row);
  const menu = `.shift-status-menu[data-id="${id}"]`;
  const { row: choice, id: status } = await me.any(`${menu} [data-status][aria-checked=false]`, "data-status");
  me.means(() => bookingFact(id, "status", status));
  await me.press(choice);
}

async function openBooking(me: Person): Promise<string> {
  await me.goTo("shifts");
  const { row, id } = await me.any("[data-chip]", "data-chip");
  await me.press(`${row} [data-chip-open]`);
  return id;
}

async function changePhone(me: Person): Promise<void> {
  const id = await openBooking(me);
  const phone = `+7900555${String(me.sum()).padStart(4, "0")}`;
  await me.retype("#shiftSlotPhone", phone);
  me.means(() => bookingFact(id, "phone", phone));
  await me.press("#shiftSlotSave");
}

async function changeTime(me: Person, world: World): Promise<void> {
  const id = await openBooking(me);
  const before = await me.valueOf("#shiftSlotForm [name=slot_time]");
  const time = me.pick(SHIFT_TIMES.filter((each) => each !== before));
  await me.select("#shiftSlotForm [name=slot_time]", time);
  const facts = movedFacts(world, id, time);
  me.means(() => facts);
  await me.press("#shiftSlotSave");
}

export const BOOKINGS: Record<string, Action> = {
  "notes the status of a booking": noteStatus,
  "changes the phone of a booking": changePhone,
  "changes the time of a booking": changeTime,
};
