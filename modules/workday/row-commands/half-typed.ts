// A sum goes out in a pause of its typing, so that no device keeps it to itself. Nobody has meant it yet: who takes it back,
// or its last digit, lowers nothing, as long as the sum does not fall below the one that stood there before.
import type { WorkdayRow } from "../../../contracts/workday";
import { textBeforeTyping } from "../../../lib/dom/hands";

const sentHalfTyped = new WeakMap<WorkdayRow, { takings: number; over: number }>();

export function hasCaretInTakings(row: WorkdayRow): boolean {
  const field = document.activeElement;
  return field?.matches(`[data-row-id="${CSS.escape(row.id)}"] [data-field="revenue"]`) === true;
}

/** Neither Enter nor another field has ended the typing. */
export function areTakingsHalfTyped(row: WorkdayRow): boolean {
  return hasCaretInTakings(row) && textBeforeTyping(document.activeElement) !== undefined;
}

/** The confirmed takings, without what was only on its way to another sum. */
export function meantTakings(row: WorkdayRow): number {
  const confirmed = row._serverRevenue ?? 0;
  const sent = sentHalfTyped.get(row);
  return sent?.takings === confirmed ? sent.over : confirmed;
}

/** The person is through with what the server has: from now on it is a sum like any other. */
export function noteMeant(row: WorkdayRow): void {
  if (!areTakingsHalfTyped(row) && !row._dirtyMoney?.revenue) sentHalfTyped.delete(row);
}

/** The server has taken what was sent half typed, over the takings that were meant before. */
export function noteSentHalfTyped(row: WorkdayRow, over: number): void {
  sentHalfTyped.set(row, { takings: row._serverRevenue ?? 0, over });
  noteMeant(row);
}
