import type { ServerId, WorkdayRow } from "../../../contracts/workday";
import type { WorkdayContext } from "../context";
import { moneyClaims } from "../row-codec/compare";
import { BEFORE_ANY_REVISION } from "../row-codec/payload";
import { noteShown } from "./shown-version";

/**
 * A new row goes on as the shift that its person turns out to have: a first check or a colleague has opened it, and the screen did
 * not show it yet. What was typed stands against that shift as if it had been typed over an empty one.
 */
export function joinShift({ state, parts }: WorkdayContext, row: WorkdayRow, savedId: ServerId): void {
  const { employee, employee_id, phone, telegram, status, _levelTouched } = row;
  const blank = parts.codec.newRow();
  row._dirtyMoney = moneyClaims(row);
  row.savedId = savedId;
  row._revision = BEFORE_ANY_REVISION;
  delete row._unansweredSaves;
  // The level came with the person, unless somebody has chosen it.
  const level = _levelTouched ? blank.status : status;
  noteShown(row, { ...blank, employee, employee_id, phone, telegram, status: level, _revision: row._revision });
  state.rows = state.rows.filter((other) => other === row || other._unsynced || other.savedId !== savedId);
}
