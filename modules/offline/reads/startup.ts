// The profile and the cities of the last real sign-in, kept for a start without a network. They let the shell draw;
// they are no session, and every request still goes to the server first.
import type { AppState, SavedStartup } from "../../../contracts/state";
import { revokeStamp } from "../../../lib/saved-reads-revoke";
import { captureOfflineAccess, type Fence, isCurrentRecord, isPreviewAddress } from "./fence";
import { type Owner, ownerOf } from "./owner";
import type { SavedReadLease, StoredStartup } from "./records";
import { isText } from "./shapes";
import { validTime } from "./time";

/**
 * An employee can start only in portal mode. Everyone else needs portal mode off and at least one
 * city. A pending password change stops both.
 */
function canStartFrom({ profile, cities, portalMode }: Pick<AppState, "profile" | "cities" | "portalMode">): boolean {
  if (profile?.mustChangePassword) return false;
  return profile?.role === "employee" ? portalMode : !portalMode && cities.length > 0;
}

/** Its age counts from the last real sign-in check: writing it again renews nothing. */
function startupRecord(state: AppState, { actor, scope }: Owner, revision: string): StoredStartup | null {
  const { profile, cities, summaryCity, portalMode, authenticatedProfileAt: savedAt } = state;
  // A state that itself came from a saved start is refused, so an offline start cannot feed the
  // next one. The time of the sign-in check must also lie within the last TTL.
  if (!profile || state.offlineStartup || !validTime(savedAt) || isPreviewAddress() || !canStartFrom(state))
    return null;
  const stamps = { schema: 1, savedAt, revision, revokeStamp: revokeStamp() } as const;
  // A missing or false portalMode is stored as an empty string; restore compares with true and so
  // reads it back as false.
  return { id: "startup", ...stamps, actor, scope, profile, cities, city: summaryCity, portalMode: portalMode || "" };
}

/** The owner is derived anew from the stored profile, so a record that was edited on the device opens nothing. */
function agreesWithLease(stored: StoredStartup, startup: SavedStartup, lease: SavedReadLease): boolean {
  // Empty and non-text codes are dropped and repeated ones merge, so the sizes differ when a city
  // has a bad or duplicate code: c1, c1 gives 1 against 2.
  const codes = new Set(startup.cities.map(({ code }) => code).filter((code) => isText(code) && code));
  const owner = ownerOf(startup);
  if (!owner || codes.size !== startup.cities.length || !canStartFrom(startup)) return false;
  // Compared as JSON text, so the order of the cities counts as well as their codes.
  const describe = ({ actor, scope, cities, admin, employee }: Owner) =>
    JSON.stringify([actor, scope, cities, admin, employee]);
  return stored.actor === owner.actor && stored.scope === owner.scope && describe(lease) === describe(owner);
}

export function createStartup(fence: Fence, onRemembered: () => void) {
  async function rememberIdentity(): Promise<boolean> {
    // Taken before the first wait, so that the checks below compare with the access that held when
    // the call began.
    const isAccessOn = captureOfflineAccess();
    const state = fence.state();
    if (!state || !isAccessOn() || state.offlineStartup || !navigator.onLine) return false;
    const guard = fence.capture();
    if (!guard) return false;
    const { owner } = guard;
    try {
      const written = await fence.transact("readwrite", async (stores) => {
        const { lease, revision } = await stores.standing();
        // Waiting for standing gives a sign-out or an account change time to happen, so both
        // guards are asked again before anything is put.
        if (!isAccessOn() || !guard.valid()) return false;
        // The last opened read carries over only within the same scope; another owner starts with
        // none.
        const lastId = lease?.scope === owner.scope ? lease.lastId : "";
        // The lease is dated now, while the startup record below keeps the time of the sign-in
        // check. The two may therefore expire at different moments.
        const stamps = { schema: 1, savedAt: Date.now(), revision, revokeStamp: revokeStamp() } as const;
        stores.putRecord({ id: "lease", ...stamps, ...owner, lastId });
        // The lease stays written even when the state does not qualify for a startup record.
        const startup = startupRecord(state, owner, revision);
        if (startup) stores.putRecord(startup);
        return true;
      });
      // Asked once more after the transaction: an owner who has changed meanwhile must not lift
      // the revoked mark.
      if (written && guard.valid()) {
        fence.storage.revoked = false;
        onRemembered();
      }
      return written;
    } catch {
      fence.storage.message = "Не удалось сохранить доступ к разделам на устройстве.";
      return false;
    }
  }

  async function restore(): Promise<SavedStartup | null> {
    const [isAccessOn, isSameAccess] = [captureOfflineAccess(), fence.captureAccess()];
    // Asked both before and after the read, because a sign-in or a preview may begin while the
    // storage answers. A late result must not replace a live session.
    const mayRestore = () => isAccessOn() && isSameAccess() && !fence.isSignedIn() && !fence.isPreview();
    if (!mayRestore() || isPreviewAddress()) return null;
    const [stored, { lease, revision }] = await fence.transact("readonly", (stores) =>
      Promise.all([stores.record("startup"), stores.standing()]),
    );
    if (!mayRestore() || fence.storage.revoked) return null;
    // Both records must be current under the same revision; a startup record without its lease
    // restores nothing.
    if (!isCurrentRecord(stored, revision) || !isCurrentRecord(lease, revision)) return null;
    const { profile, cities, city, savedAt } = stored;
    const startup = { profile, cities, city, savedAt, portalMode: stored.portalMode === true };
    return agreesWithLease(stored, startup, lease) ? startup : null;
  }

  // A failed read counts as having nothing saved, so the caller gets null and no rejection.
  return { rememberIdentity, restoreStartup: () => restore().catch(() => null) };
}
