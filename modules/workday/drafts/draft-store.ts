import type { WorkdayRow, WorkdayScope } from "../../../contracts/workday";
import { DRAFT_KEY, dropConfirmedDrafts, keysOf } from "../../../lib/domain/workday-drafts";
import { workdayScope } from "../../../lib/domain/workday-row";
import { DAY_MS } from "../../../lib/durations";
import type { WorkdayContext } from "../context";
import { shownVersion } from "../merge/shown-version";

const KEEP_CONFIRMED_MS = 14 * DAY_MS;
/**
 * Of the 2.6 million characters that some browsers give the whole app. A day of 60 shifts takes 44 thousand, and whoever
 * looks after ten cities opens as many days every day.
 */
const CONFIRMED_ROOM = 1_000_000;

/** A stored row is either a waiting edit or confirmed, never half-way. */
export function serializeDraftRow(row: WorkdayRow) {
  const unsynced = row._unsynced === true;
  return {
    ...row,
    // No part of the text that is made of it. To copy the row without them would take twice the time.
    _workdayScope: undefined,
    _resaveRequested: undefined,
    _savedAt: undefined,
    _identityEditPending: undefined,
    _serverConflict: undefined,
    _shown: unsynced ? shownVersion(row) : undefined,
    _unsynced: unsynced,
    _pendingSave: unsynced,
    _legacyRecovery: row._legacyRecovery === true,
  };
}

/** The device's storage for drafts. It never throws: what the device refuses is kept for as long as the page lives. */
export function createDraftStore(context: WorkdayContext) {
  const { host } = context;
  const refused = new Map<string, string>();
  let warned = false;

  function read(key: string): string | null {
    try {
      return refused.get(key) ?? context.storage().getItem(key);
    } catch {
      return null;
    }
  }

  function tryWrite(key: string, text: string): boolean {
    try {
      context.storage().setItem(key, text);
      return true;
    } catch {
      return false;
    }
  }

  function storedKeys(): string[] {
    try {
      return keysOf(context.storage());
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

  function prune(room = CONFIRMED_ROOM): void {
    try {
      dropConfirmedDrafts(context.storage(), context.now() - KEEP_CONFIRMED_MS, room);
    } catch {
      // A storage that cannot be read has nothing to give up.
    }
  }

  function writeDraft(key: string, text: string): boolean {
    let isStored = tryWrite(key, text);
    if (!isStored) {
      prune(0);
      isStored = tryWrite(key, text);
    }
    if (isStored) refused.delete(key);
    else refused.set(key, text);
    if (!isStored) void warnUnlessKept();
    return isStored;
  }

  /** What local storage has no room for is in the device's database all the same, and comes back from there. */
  async function warnUnlessKept(): Promise<void> {
    if ((await context.draftsKept()) === true || warned) return;
    warned = true;
    host.toast(
      "Память устройства заполнена: черновик не сохраняется. Не закрывай страницу, пока правки не уйдут на сервер.",
      "warn",
    );
  }

  return { read, writeDraft, tryWrite, storedScopes, prune };
}
