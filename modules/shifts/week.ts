// The week as it was read, and the pure questions about it.
import type { Reply } from "../../contracts/reply";
import type { ShiftSlot } from "../../contracts/shifts";
import { mondayOf } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { SHIFT_TIMES } from "../../lib/domain/shift-board";
import { isLeased, parseSlots } from "../../lib/domain/shift-replies";
import { asRecord, asRecords } from "../../lib/parse";

/** What a command stands on: the read that brought its baseline and lease. */
export interface Source {
  city: string;
  readPath: string;
  isLeased: boolean;
}

export interface Week extends Source {
  monday: string;
  slots: ShiftSlot[];
  /** Of other weeks. */
  requestsElsewhere: ShiftSlot[];
  baseline: { rows: Record<string, unknown>[]; auditRevision: unknown };
  normBaseline: unknown;
}

export function parseWeek(reply: Reply, asked: Pick<Week, "city" | "monday" | "readPath">): Week {
  const baseline = asRecord(reply.offlineCurrent);
  return {
    ...asked,
    isLeased: isLeased(reply),
    slots: parseSlots(reply.slots, "Проверь соединение и нажми «Повторить»."),
    requestsElsewhere: parseSlots(reply.requestsElsewhere ?? [], "Проверь соединение и нажми «Повторить»."),
    baseline: { ...baseline, rows: asRecords(baseline.rows), auditRevision: baseline.auditRevision },
    normBaseline: reply.offlineCapacityCurrent,
  };
}

export const weekEntityKey = ({ city, monday }: Week) => `slots:${city}:${monday}`;

/** Keyed "<date>|<time>", as the rail reads them. */
export function cellsOf(slots: readonly ShiftSlot[]): Record<string, ShiftSlot[]> {
  const cells: Record<string, ShiftSlot[]> = {};
  for (const slot of slots) {
    const key = `${slot.slot_date}|${slot.slot_time}`;
    cells[key] = [...(cells[key] ?? []), slot];
  }
  return cells;
}

export function slotsAt(slots: readonly ShiftSlot[], date: string, time: string): ShiftSlot[] {
  return slots.filter((slot) => slot.slot_date === date && slot.slot_time === time);
}

/** In time order. A slot at a time that the board lacks is not among them. */
export function dayEntries(slots: readonly ShiftSlot[], date: string): ShiftSlot[] {
  return SHIFT_TIMES.flatMap((time) => slotsAt(slots, date, time));
}

/** A week belongs to the month of its Thursday. */
export function monthOfWeek(monday: string): string {
  return addDaysIso(monday, 3).slice(0, 7);
}

export function weeksOfMonth(month: string): string[] {
  const first = mondayOf(`${month}-01`);
  return [0, 1, 2, 3, 4, 5]
    .map((step) => addDaysIso(first, step * 7))
    .filter((monday) => monthOfWeek(monday) === month);
}

/** «06.07». */
export function dayDotMonth(date: string): string {
  return `${date.slice(8, 10)}.${date.slice(5, 7)}`;
}
