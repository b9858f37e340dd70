import type { WorkdayRow, WorkdayScope } from "../../../contracts/workday";
import { workdayScope } from "../../../lib/domain/workday-row";
import { asNumber, asRecord, asRecords, parseJson } from "../../../lib/parse";
import type { WorkdayContext } from "../context";

const PREFIX = "tarkel-operations";
const KEEP_CONFIRMED_MS = 14 * 24 * 60 * 60 * 1000;
const DRAFT_KEY = new RegExp(`^${PREFIX}:[^:]+(:[^:]+:\\d{4}-\\d\\d-\\d\\d)$`);

export function draftKey(actorKey: string, scope: WorkdayScope): string {
  return `${PREFIX}:${actorKey || "anonymous"}:${scope.replace("|", ":")}`;
}

/** Older versions kept one draft for everybody on the device. It is read once and never changed. */
export function legacyDraftKey(scope: WorkdayScope): string {
  return `${PREFIX}:${scope.replace("|", ":")}`;
}

/** A stored row is either a waiting edit or confirmed, never half-way. */
export function serializeDraftRow(row: WorkdayRow) {
  const { _workdayScope, _resaveRequested, _savedAt, _identityEditPending, _serverConflict, ...stored } = row;
  const unsynced = row._unsynced === true;
  return { ...stored, _unsynced: unsynced, _pendingSave: unsynced, _legacyRecovery: row._legacyRecovery === true };
}

function isWhollyConfirmed(draft: Record<string, unknown>): boolean {
  const holdsLocalWork = (row: Record<string, unknown>) =>
    row._unsynced || row._legacyRecovery || row._routeDraftDirty || row._referralSelectionPending;
  return (
    Array.isArray(draft.rows) &&
    !draft.planUnsynced &&
    !draft.legacyRecovery &&
    !asRecords(draft.rows).some(holdsLocalWork)
  );
}

/** The device's storage for drafts. It never throws: what the device refuses is kept for as long as the page lives. */
export function createDraftStore(context: WorkdayContext) {
  const { bridge } = context;
  const refused = new Map<string, string>();
  let warned = false;

  function read(key: string): string | null {
    try {
      return refused.get(key) ?? bridge.storage().getItem(key);
    } catch {
      return null;
    }
  }

  function tryWrite(key: string, text: string): boolean {
    try {
      bridge.storage().setItem(key, text);
      return true;
    } catch {
      return false;
    }
  }

  function storedKeys(): string[] {
    try {
      const storage = bridge.storage();
      return Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");
    } catch {
      return [];
    }
  }

  /** Every city and date that somebody has a draft of. */
  function storedScopes(): WorkdayScope[] {
    const scopes = storedKeys().flatMap((key) => {
      const [, city, date] = DRAFT_KEY.exec(key)?.[1]?.split(":") ?? [];
      return city && date ? workdayScope(city, date) : [];
    });
    return [...new Set(scopes)].sort();
  }

  /** Old drafts that only repeat what the server holds. One beside a legacy draft stays, or that would come back. */
  function prune(): void {
    try {
      const storage = bridge.storage();
      const keys = storedKeys();
      for (const key of keys) {
        const day = DRAFT_KEY.exec(key)?.[1];
        if (!day || keys.includes(PREFIX + day)) continue;
        const draft = asRecord(parseJson(storage.getItem(key)));
        const isOld = context.now() - asNumber(draft.savedAt, Number.POSITIVE_INFINITY) > KEEP_CONFIRMED_MS;
        if (isOld && isWhollyConfirmed(draft)) storage.removeItem(key);
      }
    } catch {
      // A storage that cannot be read has nothing to give up.
    }
  }

  function writeDraft(key: string, text: string): boolean {
    const isStored = tryWrite(key, text);
    if (isStored) refused.delete(key);
    else refused.set(key, text);
    if (!isStored && !warned) {
      warned = true;
      bridge.showToast(
        "Память устройства заполнена: черновик не сохраняется. Не закрывай страницу, пока правки не уйдут на сервер.",
        "warn",
      );
    }
    return isStored;
  }

  return { read, writeDraft, tryWrite, storedScopes, prune };
}
