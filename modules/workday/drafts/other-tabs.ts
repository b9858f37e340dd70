import type { WorkdayRow } from "../../../contracts/workday";
import { rowIsEmpty } from "../../../lib/domain/workday-row";
import { moneyClaims, rowFingerprint, serverHolds } from "../row-codec/compare";
import { isUnconfirmed, type Plan } from "./plan-state";

/** Names one version of one row. */
export function editKey(row: WorkdayRow): string {
  return `${row.id} ${rowFingerprint(row)}`;
}

/** Nothing would be lost with this edit. */
function isSpent(edit: WorkdayRow, mine: WorkdayRow | undefined): boolean {
  if (!mine) return edit.savedId === null && rowIsEmpty(edit);
  if (mine._unsynced) return editKey(mine) === editKey(edit);
  return mine.savedId !== null && serverHolds(mine, edit, moneyClaims(edit));
}

/**
 * Two tabs of one person share a draft. This gives the rows to store: this tab's own, and the unsent edits that
 * the draft holds from another tab, which may be closed by now. Where both have edited one row, the other tab's
 * version waits at the end of the list and takes the row's place once this tab's is confirmed.
 */
export function withEditsOfOtherTabs(own: readonly WorkdayRow[], foreign: readonly WorkdayRow[]): WorkdayRow[] {
  const rows = [...own];
  for (const edit of foreign) {
    const mine = own.find((row) => row.id === edit.id);
    if (isSpent(edit, mine)) continue;
    const place = rows.findIndex((row) => row === mine && !row._unsynced);
    rows[place < 0 ? rows.length : place] = edit;
  }
  return rows;
}

/** A draft has room for one plan. Another tab's unsent one keeps it, unless this tab's was typed later. */
export function planOfOtherTab(mine: Plan, foreign: Plan | undefined): Plan | undefined {
  if (!foreign || foreign.text === mine.text) return undefined;
  return !isUnconfirmed(mine) || (foreign.typedAt ?? 0) > (mine.typedAt ?? 0) ? foreign : undefined;
}

/** The screen shows the first stored version of each row. */
export function splitVersions(stored: readonly WorkdayRow[]) {
  const shown = stored.filter((row) => stored.find(({ id }) => id === row.id) === row);
  return { shown, waiting: stored.filter((row) => !shown.includes(row)) };
}
