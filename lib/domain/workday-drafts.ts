// Where the workday's drafts lie on the device. The sign-in page needs to know it too, without the workday.
import type { WorkdayScope } from "../../contracts/workday";
import { asNumber, asRecord, asRecords, parseJson } from "../parse";

const PREFIX = "tarkel-operations";
export const DRAFTS_PREFIX = `${PREFIX}:`;
export const DRAFT_KEY = new RegExp(`^${PREFIX}:[^:]+(:[^:]+:\\d{4}-\\d\\d-\\d\\d)$`);

export function draftKey(actorKey: string, scope: WorkdayScope): string {
  return `${PREFIX}:${actorKey || "anonymous"}:${scope.replace("|", ":")}`;
}

/** Older versions kept one draft for everybody on the device. It is read once and never changed. */
export function legacyDraftKey(scope: WorkdayScope): string {
  return `${PREFIX}:${scope.replace("|", ":")}`;
}

function holdsLocalWork(row: Record<string, unknown>): boolean {
  return Boolean(row._unsynced || row._legacyRecovery || row._routeDraftDirty || row._referralSelectionPending);
}

function isWhollyConfirmed(draft: Record<string, unknown>): boolean {
  return (
    Array.isArray(draft.rows) &&
    !draft.planUnsynced &&
    !draft.legacyRecovery &&
    !asRecords(draft.rows).some(holdsLocalWork)
  );
}

export function keysOf(storage: Storage): string[] {
  return Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");
}

/** The dates of what is typed on this device and on no server yet. */
export function unsentDays(storage: Storage): string[] {
  const days = keysOf(storage).flatMap((key) => {
    const isUnsent = DRAFT_KEY.test(key) && !isWhollyConfirmed(asRecord(parseJson(storage.getItem(key) ?? "")));
    return isUnsent ? [key.slice(-"2026-07-16".length)] : [];
  });
  return [...new Set(days)].sort();
}

/**
 * Drafts that only repeat what the server holds: those saved before that moment, and the oldest for which the others leave
 * no room. One beside a legacy draft stays, or that would come back.
 */
export function dropConfirmedDrafts(storage: Storage, savedBefore = Number.POSITIVE_INFINITY, room = 0): void {
  const keys = keysOf(storage);
  const drafts = keys.flatMap((key) => {
    const day = DRAFT_KEY.exec(key)?.[1];
    if (!day || keys.includes(PREFIX + day)) return [];
    const text = storage.getItem(key) ?? "";
    const draft = asRecord(parseJson(text));
    return { key, draft, characters: text.length, savedAt: asNumber(draft.savedAt, Number.MAX_VALUE) };
  });
  let left = room;
  for (const { key, draft, characters, savedAt } of drafts.sort((one, other) => other.savedAt - one.savedAt)) {
    left -= characters;
    if ((savedAt < savedBefore || left < 0) && isWhollyConfirmed(draft)) storage.removeItem(key);
  }
}

/** For a device on which nobody is signed in any more: the colleagues of an unsent row are the server's to show. */
export function keepUnsentOnly(storage: Storage): void {
  dropConfirmedDrafts(storage);
  for (const key of keysOf(storage).filter((each) => DRAFT_KEY.test(each))) {
    const {
      dayRevision: _revision,
      isAheadOfReads: _standing,
      ...draft
    } = asRecord(parseJson(storage.getItem(key) ?? ""));
    const rows = asRecords(draft.rows);
    const unsent = rows.filter(holdsLocalWork);
    if (unsent.length < rows.length) storage.setItem(key, JSON.stringify({ ...draft, rows: unsent }));
  }
}
