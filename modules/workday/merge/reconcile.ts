import type { WorkdayRow } from "../../../contracts/workday";
import { hasConflict } from "../../../lib/domain/workday-row";
import { holdAgainstLateSave, savesThatMayStillArrive } from "../late-saves";
import { hasLocalRouteDraft, isSameAmount, moneyClaims, serverHolds } from "../row-codec/compare";
import { BEFORE_ANY_REVISION } from "../row-codec/payload";
import { hasYetToAgree } from "../typed-takings";
import { clearSaveTrouble, markSettled } from "../writes";
import { compareChanges, hasChecksSinceTyped, noteShown, takePlanned } from "./shown-version";

const MADE_ELSEWHERE = "Выход уже есть на сервере и отличается от твоего. Сравни версии";

/** In place: timers, replies and the page all hold on to the record itself. */
export function takeServerVersion(row: WorkdayRow, server: WorkdayRow): void {
  Object.assign(row, server, { id: row.id });
  noteShown(row, server);
  markSettled(row);
  delete row._referralSelectionPending;
  delete row._identityEditPending;
  delete row._personBefore;
  delete row._traineeEditPending;
  delete row._legacyRecovery;
}

/** A half-made route, trainee or referral is not sent yet, so the row counts as confirmed; it still must not vanish. */
function refreshConfirmedRow(row: WorkdayRow, server: WorkdayRow): void {
  const { routePoints, _routeDraftDirty, referral_enabled, referrer_employee_id, referrer_name } = row;
  const isOwnRoute = hasLocalRouteDraft(row) && JSON.stringify(routePoints) !== JSON.stringify(server.routePoints);
  const unfinished = {
    ...(isOwnRoute && { routePoints, _routeDraftDirty }),
    ...(row._traineeEditPending && { trainee: row.trainee, trainee_employee_id: "", _traineeEditPending: true }),
    ...(row._referralSelectionPending && {
      referral_enabled,
      referrer_employee_id,
      referrer_name,
      _referralSelectionPending: true,
    }),
  };
  const lateSaves = savesThatMayStillArrive(row, server);
  takeServerVersion(row, server);
  Object.assign(row, unfinished, lateSaves && { _unansweredSaves: lateSaves });
}

function isHeldByServer(row: WorkdayRow, server: WorkdayRow | undefined): boolean {
  if (!server || row._identityEditPending !== undefined || hasChecksSinceTyped(row, server)) return false;
  return serverHolds(server, row, moneyClaims(row));
}

/** The server's shift is this row's own write whose answer was lost, and no amount typed since has moved there. */
function isOwnUnansweredSave(row: WorkdayRow, server: WorkdayRow): boolean {
  const typed = moneyClaims(row);
  if (hasChecksSinceTyped(row, server)) return false;
  return (row._unansweredSaves ?? []).some(({ content, claims }) =>
    serverHolds(server, content, { revenue: claims.revenue || typed.revenue, bonus: claims.bonus || typed.bonus }),
  );
}

function adoptShift(row: WorkdayRow, server: WorkdayRow): void {
  const claims = moneyClaims(row);
  row._dirtyMoney = {
    revenue: claims.revenue && !isSameAmount(row.revenue, server.revenue),
    bonus: claims.bonus && !isSameAmount(row.bonus, server.bonus),
  };
  row.savedId = server.savedId;
}

/** From here on the row's edits are built on this version. */
function buildOn(row: WorkdayRow, server: WorkdayRow): void {
  const lateSaves = savesThatMayStillArrive(row, server);
  clearSaveTrouble(row);
  if (lateSaves) row._unansweredSaves = lateSaves;
  row._revision = server._revision;
  row._pendingSave = true;
  noteShown(row, server);
}

/** The operator has seen the server's version and lets their own edits stand; what they never touched follows it. */
export function keepOwnVersion(row: WorkdayRow, server: WorkdayRow): void {
  Object.assign(row, compareChanges(row, server)?.news);
  buildOn(row, server);
}

/** What is typed stays; the row only learns what it is now built on. */
function compareUnsyncedRow(row: WorkdayRow, server: WorkdayRow): void {
  const { _serverRevenue, _checkCount, _checkTotal, _lastCheckTime, _checksInQuestion } = server;
  Object.assign(row, { _serverRevenue, _checkCount, _checkTotal, _lastCheckTime, _checksInQuestion });
  const isNewToRow = String(row.savedId) !== String(server.savedId);
  if (isOwnUnansweredSave(row, server) && (isNewToRow || server._revision !== row._revision)) {
    buildOn(row, server);
    adoptShift(row, server);
    for (const field of ["revenue", "bonus"] as const) if (!row._dirtyMoney?.[field]) row[field] = server[field];
  } else if (isNewToRow) {
    // Others have changed the shift that this row made: the server refuses the row until the operator has chosen.
    adoptShift(row, server);
    Object.assign(row, {
      _revision: BEFORE_ANY_REVISION,
      _conflictRevision: server._revision,
      _saveError: MADE_ELSEWHERE,
    });
  } else if (server._revision !== row._revision && compareChanges(row, server)?.collisions.length === 0) {
    keepOwnVersion(row, server);
  }
  // A save on the old revision is about to be refused, and then the card asks at once.
  if (hasConflict(row) || server._revision !== row._revision) row._serverConflict = server;
}

/** Pairs each local row with its shift, by the server's id or else by the client key. */
function pairUp(local: readonly WorkdayRow[], server: readonly WorkdayRow[]) {
  const bySavedId = new Map(server.map((shift) => [String(shift.savedId), shift]));
  const byKey = new Map(server.map((shift) => [shift.id, shift]));
  const unpaired = new Set(server);
  const pairs = local.map((row) => {
    const shift = (row.savedId !== null && bySavedId.get(String(row.savedId))) || byKey.get(row.id);
    return { row, shift: shift && unpaired.delete(shift) ? shift : undefined };
  });
  const keys = new Set(local.map((row) => row.id));
  return { pairs, added: [...unpaired].filter((shift) => !keys.has(shift.id)) };
}

/** Lays the server's shifts under the local rows. Local order is kept, and no unconfirmed edit is touched. */
export function reconcileRows(
  local: readonly WorkdayRow[],
  server: readonly WorkdayRow[],
  isSending: (row: WorkdayRow) => boolean,
  isDeletedHere: (row: WorkdayRow) => boolean,
): WorkdayRow[] {
  const { pairs, added } = pairUp(local, server);
  const kept = pairs.filter(({ row, shift }) => {
    // A row that is on its way, by request or through the outbox, is left to its reply.
    if (isSending(row) || row._offlinePendingClientKey || row._legacyRecovery) return true;
    if (!shift) {
      delete row._serverConflict;
      return row.savedId === null || (row._unsynced && !isDeletedHere(row));
    }
    // The answer that a new row has not got would have brought them.
    const unanswered = row.savedId === null && row._unansweredSaves?.map(({ content }) => content);
    if (unanswered) takePlanned(row, unanswered, shift);
    if (holdAgainstLateSave(row, shift)) return true;
    const isSettled = !row._unsynced || (isHeldByServer(row, shift) && !hasYetToAgree(row, shift));
    const changes = isSettled ? compareChanges(row, shift) : undefined;
    // Others have changed the route or the trainee that somebody is typing: once that is complete, its save has to ask.
    const isDraftShared = changes?.collisions.length && !changes.collisions.includes("employee_id");
    if (isDraftShared) Object.assign(row, changes.news);
    if (isSettled && !isDraftShared) refreshConfirmedRow(row, shift);
    else compareUnsyncedRow(row, shift);
    return true;
  });
  for (const row of added) noteShown(row, row);
  return [...kept.map(({ row }) => row), ...added];
}

/** A closed day is the server's alone. `unsent` are the local edits that did not make it, as they stood. */
export function rowsOfClosedDay(local: readonly WorkdayRow[], server: readonly WorkdayRow[]) {
  const { pairs, added } = pairUp(local, server);
  return {
    rows: [...pairs.flatMap(({ row, shift }) => (shift ? [{ ...shift, id: row.id }] : [])), ...added],
    unsent: pairs.filter(({ row, shift }) => row._unsynced && !isHeldByServer(row, shift)).map(({ row }) => row),
  };
}
