import type { SignedInProfile } from "../../contracts/profile";
import type { SettledRequest } from "../../contracts/state";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { globals } from "../../lib/globals";
import { confirmedProfile } from "../../lib/net/confirmed-profile";
import { CABINET_ENTRIES } from "../../lib/net/module-files";
import { applyThemePref } from "../../shell/appearance-preferences";
import { applyDensityPref } from "../../shell/appearance-preferences/page-look";
import { bindSavedReads } from "../../shell/city-shell/saved-reads";
import { fetchWithTimeout } from "../../shell/network/requests";
import { lockForObserver } from "../../shell/observer-mode";
import { keepUserPrefs, loadUserPrefs } from "../../shell/preferences/user-prefs-sync";
import { syncAndroidRoleShortcuts } from "../../shell/routing/android-shortcuts";
import { routeNamedBy } from "../../shell/routing/route-choice";
import { applyScreenAccess } from "../../shell/screen-access";
import { state } from "../../shell/state";
import { door } from "../door";
import { haltBoot } from "./finish";
import { bindOfflineWorkset } from "./workset-context";

export const OFFLINE_ACCESS_OFF = "Офлайн-доступ выключен на этом устройстве. Подключись к интернету и повтори.";

const EARLY_LIMIT_MS = 2500;
const SECOND_LIMIT_MS = 12_000;

let newestTicket = 0;

function settled(request: Promise<Response>): Promise<SettledRequest> {
  return request.then(
    (response) => ({ response }),
    (error) => ({ error }),
  );
}

/** Never rejects, so it can run unattended while the start-up waits for its modules. */
export function requestProfile(limitMs = EARLY_LIMIT_MS): Promise<SettledRequest> {
  return settled(fetchWithTimeout("/api/me", { cache: "no-store" }, limitMs));
}

function startCitiesRead(profile: SignedInProfile): void {
  const controller = new AbortController();
  const ownsProfile = () => state.profile === profile;
  state._startupCitiesRead = {
    controller,
    promise: settled(fetchWithTimeout("/api/cities", { cache: "no-store", signal: controller.signal }, 10_000)),
    ownsProfile,
    valid: () => ownsProfile() && !state.bootHalted && !controller.signal.aborted,
  };
}

async function loadPreferences(online: boolean): Promise<void> {
  if (!online) return keepUserPrefs();
  TarkelBootGuard?.stage("preferences", 10_000);
  await loadUserPrefs();
}

function prepareManagerShell(profile: SignedInProfile): void {
  applyScreenAccess();
  syncAndroidRoleShortcuts(profile);
}

/** Everything that follows from knowing who signed in. `mayGoOn` is asked again after every wait. */
async function adoptProfile(profile: SignedInProfile, online: boolean, mayGoOn: () => boolean): Promise<void> {
  state.profile = profile;
  globals.__tarkelMe = profile;
  const locked = lockForObserver();
  if (profile.mustChangePassword) {
    state.bootHalted = true;
    location.replace("/account/password");
    return;
  }
  bindOfflineWorkset();
  const isPhotographer = profile.role === "employee";
  // The first screen travels while the preferences and the cities are read.
  if (isPhotographer) for (const entry of CABINET_ENTRIES) door.prefetch(entry);
  else if (!isHiringOnly(profile)) door.prefetch(door.entryOf(routeNamedBy(location.hash)));
  // Side by side with the preferences: on a phone line each round trip shows.
  if (online && !isPhotographer) startCitiesRead(profile);
  await loadPreferences(online);
  await locked;
  if (!mayGoOn()) return;
  applyThemePref();
  applyDensityPref();
  if (!isPhotographer) return prepareManagerShell(profile);

  TarkelBootGuard?.stage("portal");
  const cabinet = await door.ensure("portal").then(
    () => true,
    (error) => console.warn("[startup] the cabinet failed to load", error),
  );
  if (!mayGoOn()) return;
  // Without the cabinet a photographer gets the failure screen, never the managers' shell.
  if (!cabinet) return haltBoot();
  // Before the cabinet opens, or its first reads would not be kept.
  state.portalMode = true;
  bindSavedReads();
  globals.enterEmployeePortal();
}

/** Answers whether there was a valid saved start. */
async function restoreSavedStartup(isCurrent: () => boolean): Promise<boolean> {
  const accessHolds = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const saved = await globalThis.TarkelOfflineReads?.restoreStartup();
  if (!saved || !isCurrent()) return false;

  function mayGoOn(): boolean {
    if (!isCurrent()) return false;
    if (accessHolds()) return true;
    haltBoot();
    document.querySelector("[data-boot-phase]")?.replaceChildren(OFFLINE_ACCESS_OFF);
    return false;
  }

  if (!mayGoOn()) return true;
  state.bootHalted = false;
  state.offlineStartup = saved;
  state.authenticatedProfileAt = saved.savedAt;
  state.cities = saved.cities;
  state.portalMode = saved.portalMode;
  state.summaryCity = saved.cities.find((city) => city.code === saved.city)?.code ?? state.summaryCity;
  await adoptProfile(saved.profile, false, mayGoOn);
  return true;
}

/** Ends with either `state.profile` set or the boot halted. Only the newest load may do either. */
export async function loadMe(early: Promise<SettledRequest> | null, { restoreOnly = false } = {}): Promise<void> {
  const ticket = ++newestTicket;
  const isNewest = () => ticket === newestTicket;
  TarkelBootGuard?.stage("profile", 20_000);
  if (restoreOnly) {
    if (!(await restoreSavedStartup(isNewest)) && isNewest()) haltBoot();
    return;
  }

  // After a 401 the session guard has halted the app and is leaving for the sign-in page.
  const mayGoOn = () => isNewest() && !state.bootHalted;
  let outcome = await (early ?? requestProfile());
  // Nobody in the street waits for a weak line while the device can open. What the server says later still holds.
  if (!outcome.response && mayGoOn() && (await restoreSavedStartup(mayGoOn))) return;
  if (outcome.error instanceof DOMException && outcome.error.name === "TimeoutError") {
    outcome = await requestProfile(SECOND_LIMIT_MS);
  }
  const profile = await confirmedProfile(outcome.response);
  if (!mayGoOn()) return;
  if (!profile) return haltBoot();
  state.authenticatedProfileAt = Date.now();
  await adoptProfile(profile, true, mayGoOn);
}
