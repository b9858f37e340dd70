import type { StillCurrent } from "../../contracts/globals/shell";
import { warnOnFailure } from "../../lib/async";
import { differsOnlyInCities, profileKey } from "../../lib/domain/profile-key";
import { globals } from "../../lib/globals";
import { confirmedProfile } from "../../lib/net/confirmed-profile";
import { refreshCities } from "../city-shell/city-list";
import { leaving } from "../leaving";
import { fetchWithTimeout } from "../network/requests";
import { loadUserPrefs } from "../preferences/user-prefs-sync";
import { refreshNavBadges } from "../routing/nav-badges";
import { visits } from "../routing/visits";
import { state } from "../state";
import { liveRefresh } from "./live-refresh";

const PROFILE_LIMIT_MS = 8000;

/** "ended": the page is leaving, or another path has changed the profile meanwhile. */
type AccessOutcome = "confirmed" | "unreachable" | "ended";

function haltApp(): void {
  visits.openScreen()?.keepDraft?.();
  state.bootHalted = true;
  globals.stopTeamChat();
  globalThis.TarkelPWA?.forgetActor?.().catch(() => {});
  globalThis.TarkelOfflineReads?.forget().catch(() => {});
}

/** Until the server has confirmed it, nothing is read again. */
export function demandAccessCheck(): void {
  liveRefresh.awaitsAccess = true;
  globals.syncHiringAttendanceService?.();
}

function noteConfirmed(): void {
  const wasAwaited = liveRefresh.awaitsAccess;
  liveRefresh.awaitsAccess = false;
  globals.syncHiringAttendanceService?.();
  // The check began by clearing the roster, and the badges with it.
  if (wasAwaited) void refreshNavBadges();
}

function renewAccess(isCurrent: StillCurrent): void {
  const now = Date.now();
  // Until now nobody knew whether the device's notes and menu are still this account's.
  if (state.offlineStartup) void loadUserPrefs();
  state.offlineStartup = null;
  state.authenticatedProfileAt = now;
  noteConfirmed();
  queueMicrotask(() => {
    if (!isCurrent()) return;
    if (!state.offlineStartup && state.authenticatedProfileAt === now) {
      warnOnFailure("[live] the identity was not saved", () => globalThis.TarkelOfflineReads?.rememberIdentity());
      warnOnFailure("[live] the outbox's identity was not saved", () => globalThis.TarkelPWA?.rememberActor(isCurrent));
    }
    warnOnFailure("[live] the offline chip was not refreshed", () => globalThis.TarkelPWA?.refreshChip?.());
  });
}

/** Asks the server whether the same person still has the same rights, and leaves the page when they have not. */
export async function checkAccess(): Promise<AccessOutcome> {
  const { profile } = state;
  const key = profileKey(profile);
  const generation = globalThis.TarkelOfflineReads?.accessGeneration();
  const isSamePerson = () => state.profile === profile && profileKey(profile) === key;
  const isCurrent = () =>
    !state.bootHalted && isSamePerson() && globalThis.TarkelOfflineReads?.accessGeneration() === generation;

  const response = await fetchWithTimeout("/api/me", { cache: "no-store" }, PROFILE_LIMIT_MS).catch(() => undefined);
  // The refusal itself has moved the access generation on its way here, so only the person is compared.
  if ((response?.status === 401 || response?.status === 403) && !state.bootHalted && isSamePerson()) {
    haltApp();
    leaving.forLogin();
    return "ended";
  }
  if (!isCurrent()) return "ended";

  const fresh = await confirmedProfile(response);
  const freshKey = profileKey(fresh);
  if (!isCurrent()) return "ended";
  if (!key || !fresh || !freshKey) return "unreachable";
  if (freshKey !== key) {
    if (!state.portalMode && differsOnlyInCities(profile, fresh)) {
      await refreshCities(true);
      return state.profile === profile ? "unreachable" : checkAccess();
    }
    haltApp();
    leaving.reload();
    return "ended";
  }
  renewAccess(isCurrent);
  return "confirmed";
}
