import type { StillCurrent } from "../../contracts/globals/shell";
import { warnOnFailure } from "../../lib/async";
import { globals } from "../../lib/globals";
import { asRecord } from "../../lib/parse";
import type { LiveDeps } from "./live-deps";
import { liveResumeProfileKey } from "./profile-key";

const PROFILE_LIMIT_MS = 8000;

/** "ended": the page is leaving, or another path has changed the profile meanwhile. */
export type AccessOutcome = "confirmed" | "unreachable" | "ended";

/** Only the server's own, live answer counts: no saved copy and no sign-in page of a hotel's network. */
async function keyOfReply(deps: LiveDeps, response: Response | undefined): Promise<string | null> {
  if (response?.status !== 200 || response.redirected || response.headers.get("X-Tarkel-Offline") === "saved")
    return null;
  const reply = await deps.readJsonSafe(response);
  return reply.ok === false || Object.hasOwn(reply, "offlineSavedAt")
    ? null
    : liveResumeProfileKey(asRecord(reply.user));
}

function haltApp(deps: LiveDeps): void {
  globalThis.TarkelAppRouter?.openScreen()?.keepDraft?.();
  deps.state.bootHalted = true;
  globals.stopTeamChat();
  globalThis.TarkelPWA?.pwaHiringForgetIdentity?.().catch(() => {});
  globalThis.TarkelOfflineReads?.forget().catch(() => {});
}

function renewAccess(deps: LiveDeps, isCurrent: StillCurrent): void {
  const { state } = deps;
  const now = Date.now();
  state.offlineStartup = null;
  state.authenticatedProfileAt = now;
  deps.liveResumeAuthRequired = false;
  queueMicrotask(() => {
    if (!isCurrent()) return;
    if (!state.offlineStartup && state.authenticatedProfileAt === now) {
      warnOnFailure("[live] the identity was not saved", () => globalThis.TarkelOfflineReads?.rememberIdentity());
      warnOnFailure("[live] the outbox's identity was not saved", () =>
        globalThis.TarkelPWA?.pwaHiringRememberIdentity(isCurrent),
      );
    }
    warnOnFailure("[live] the offline chip was not refreshed", () => globalThis.TarkelPWA?.pwaRefreshChip?.());
  });
}

/** Asks the server whether the same person still has the same rights, and leaves the page when they have not. */
export async function checkAccess(deps: LiveDeps): Promise<AccessOutcome> {
  const { state } = deps;
  const { profile } = state;
  const key = liveResumeProfileKey(profile);
  const generation = globalThis.TarkelOfflineReads?.accessGeneration();
  const isSamePerson = () => state.profile === profile && liveResumeProfileKey(profile) === key;
  const isCurrent = () =>
    !state.bootHalted && isSamePerson() && globalThis.TarkelOfflineReads?.accessGeneration() === generation;

  const response = await deps
    .fetchWithTimeout("/api/me", { cache: "no-store" }, PROFILE_LIMIT_MS)
    .catch(() => undefined);
  // The refusal itself has moved the access generation on its way here, so only the person is compared.
  if ((response?.status === 401 || response?.status === 403) && !state.bootHalted && isSamePerson()) {
    haltApp(deps);
    deps.leaveForLogin();
    return "ended";
  }
  if (!isCurrent()) return "ended";

  const freshKey = await keyOfReply(deps, response);
  if (!isCurrent()) return "ended";
  if (!key || !freshKey) return "unreachable";
  if (freshKey !== key) {
    haltApp(deps);
    deps.reloadPage();
    return "ended";
  }
  renewAccess(deps, isCurrent);
  return "confirmed";
}
