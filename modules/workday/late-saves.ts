// A save that the page gave up on can still reach the server. Typing the old text back changes nothing there, so
// no revision stands in its way: the row has to remember that save and know it when it turns up.
import type { UnansweredSave, WorkdayRow } from "../../contracts/workday";
import { parseMoney } from "../../lib/domain/money";
import { forgetShown } from "./merge/shown-version";
import { isSameAmount, moneyClaims, serverHolds } from "./row-codec/compare";

export const ARRIVED_LATE = "На сервере оказалась твоя отменённая правка. Сравни версии";

const AMOUNTS = ["revenue", "bonus"] as const;

/** Asked before the row takes the server's revision. Takings that moved stop only a save that carries takings. */
export function savesThatMayStillArrive(row: WorkdayRow, server: WorkdayRow): UnansweredSave[] | undefined {
  if (row.savedId === null) return undefined;
  const saves = row._unansweredSaves?.filter(({ content, claims }) => {
    const wouldPass =
      server._revision === row._revision || (!claims.revenue && !isSameAmount(content.revenue, server.revenue));
    return wouldPass && !serverHolds(server, content, claims);
  });
  return saves?.length ? saves : undefined;
}

function findTakenBackSave(row: WorkdayRow, server: WorkdayRow): UnansweredSave | undefined {
  if (!row._unansweredSaves || row.savedId === null || server._revision === row._revision) return undefined;
  const newChecks = server._checkTotal - row._checkTotal;
  const beforeChecks = { ...server, revenue: String(parseMoney(server.revenue) - newChecks) };
  const typed = moneyClaims(row);
  return row._unansweredSaves.find(({ content, claims }) => {
    if (!row._unsynced) return serverHolds(beforeChecks, content, claims) && !serverHolds(content, row, claims);
    // The edit that waits will put everything right, except an amount that it does not carry.
    return AMOUNTS.some(
      (field) =>
        claims[field] &&
        !typed[field] &&
        isSameAmount(content[field], beforeChecks[field]) &&
        !isSameAmount(content[field], row[field]),
    );
  });
}

/**
 * Puts the row in conflict when the server shows what the operator took back. It is not simply saved again: a
 * colleague who entered the same on purpose looks no different.
 */
export function holdAgainstLateSave(row: WorkdayRow, server: WorkdayRow): boolean {
  const save = findTakenBackSave(row, server);
  if (!save) return false;
  for (const field of AMOUNTS) if (save.claims[field]) row._dirtyMoney = { ...row._dirtyMoney, [field]: true };
  delete row._unansweredSaves;
  // Nothing typed stands against what was taken back, so it would pass for a colleague's news.
  forgetShown(row);
  Object.assign(row, {
    _unsynced: true,
    _conflictRevision: server._revision,
    _serverConflict: server,
    _saveError: ARRIVED_LATE,
  });
  return true;
}
