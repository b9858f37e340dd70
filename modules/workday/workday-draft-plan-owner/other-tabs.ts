import type { WorkdayRow } from "../../../contracts/workday";
import { rowIsEmpty } from "../../../lib/workday-row";
import { moneyClaims, rowFingerprint, serverHolds } from "../workday-row-codec/compare";

/** Names one version of one row. */
export function editKey(row: WorkdayRow): string {
  return `${row.id} ${rowFingerprint(row)}`;
}

/**
 * Two tabs of one person share a draft. This gives the rows to store: this tab's own, and the unsent edits that
 * the draft holds from another tab, which may be closed by now.
 */
export function withEditsOfOtherTabs(own: readonly WorkdayRow[], foreign: readonly WorkdayRow[]): WorkdayRow[] {
  const rows = [...own];
  for (const edit of foreign) {
    const index = rows.findIndex((row) => row.id === edit.id);
    const mine = rows[index];
    if (!mine) {
      if (edit.savedId !== null || !rowIsEmpty(edit)) rows.push(edit);
    } else if (!mine._unsynced && !(mine.savedId !== null && serverHolds(mine, edit, moneyClaims(edit)))) {
      rows[index] = edit;
    }
  }
  return rows;
}
