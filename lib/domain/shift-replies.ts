// The schedule's replies as the board and the cabinet read them. Ids are texts, whatever came.
import type { Reply } from "../../contracts/reply";
import type { ShiftSlot } from "../../contracts/shifts";
import { asRecord, asRecords, asText } from "../parse";

/** A reply without the list is no empty week. */
export function parseSlots(list: unknown, failure: string): ShiftSlot[] {
  if (!Array.isArray(list)) throw new Error(failure);
  return asRecords(list).map((row) => ({
    id: asText(row.id),
    slot_date: asText(row.slot_date),
    slot_time: asText(row.slot_time),
    name: asText(row.name),
    phone: asText(row.phone),
    status: asText(row.status),
    employee_id: asText(row.employee_id),
    _offlineCurrent: row._offlineCurrent,
  }));
}

/** With a lease every command goes through the outbox, also online. */
export function isLeased(reply: Reply): boolean {
  return asRecord(reply.offlineOperations).protocol === 3;
}
