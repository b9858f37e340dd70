/*
 * Builds the bridge for the page's settings runtime out of forwarded globals, a shortcut to the
 * day's add button, and the host that gives team access its context and moves the page for it. The
 * bridge is published before the runtime is bound to it, and the result is then exposed, or null
 * when there is no runtime. The route, attendance and city helpers test their condition again
 * after waiting, because the user may have moved on in the meantime.
 */
import type { TeamAccessContext, TeamAccessHost } from "../../../contracts/team-access";
import { isRendered } from "../../../lib/dom/dom";
import { hasExpenseInFlight } from "../../../lib/domain/expense-writes";
import { exposeLive, globals } from "../../../lib/globals";
import { versioned } from "../../../lib/net/module-files";
import { pluralize } from "../../../lib/text";
import { forward } from "../bridge";
import { exposeUntyped, forwardWords, words } from "../untyped";

const ADD_ROW_BUTTONS = ["mobileAddButton", "addRowButton", "emptyAddButton"];

const READY_NAMES = `ACCOUNT_SECURITY_READY SETTINGS_TABS_READY APP_UPDATES_READY APK_DEEP_LINKS_READY REMINDERS_READY
  ACCESS_ADMIN_READY`;

/** The Android widget's "new shift". It asks again for as long as the answer is false. */
function tryOpenWorkdayExit(): boolean {
  const { dayStatus, dayClosedPersisted } = globals.state;
  if (dayStatus === "closed" || dayClosedPersisted) return false;
  // List order is the priority: the first button that is rendered, enabled and not hidden gets the
  // click. Finding such a button counts as success, whatever the click then leads to.
  const button = ADD_ROW_BUTTONS.map((id) => document.getElementById(id)).find(
    (one) => one && isRendered(one) && !one.matches(":disabled") && getComputedStyle(one).visibility !== "hidden",
  );
  button?.click();
  return Boolean(button);
}

function getTeamAccessContext(): TeamAccessContext {
  const { profile, bootHalted, portalMode, portalAs } = globals.state;
  const { sessionKey, scopeKey, permissionsFresh } = globals.hiringAttendanceContext();
  const account = profile?.accountId || profile?.aid;
  // An account id wins over the actor reference, and that over a `tg:` id. Account 7 in session
  // `s` gives the actor key `["a:7","s"]`, so the same person in a new session counts as another
  // actor. Without a session key the actor key is empty.
  const principal = account ? `a:${account}` : profile?.actorRef || `tg:${profile?.id || profile?.uid || ""}`;
  return {
    actorKey: sessionKey ? JSON.stringify([principal, sessionKey]) : "",
    scopeKey,
    permissionsFresh: permissionsFresh && !bootHalted && !portalMode && !portalAs && !profile?.disabled,
  };
}

/** A caller may have changed only the fragment; it is the router that admits the route. */
async function settleTeamAccessSettingsRoute(): Promise<boolean> {
  // Only the part before `?` counts, so `#settings?tab=x` asks for settings too.
  const isAsked = () => location.hash.slice(1).split("?")[0] === "settings";
  if (!isAsked()) return false;
  const page = document.getElementById("settingsPage");
  const isShown = () => globals.state.route === "settings" && page?.hidden === false;
  if (!isShown()) await globals.applyRoute();
  if (!globalThis.TarkelAppRouter) return false;
  await globalThis.TarkelAppRouter.waitForLatestRoute();
  // Both the page and the fragment are tested again, since the waits above leave time for another
  // navigation.
  return isShown() && isAsked();
}

async function prepareTeamAccessAttendance(code: string): Promise<boolean> {
  const applies = () => code === globals.currentCity() && globals.hiringAttendanceContext().permissionsFresh;
  if (!applies()) return false;
  // Only a cold start: a refresh would invalidate the very read that the preparation joins.
  if (!globals.hiringAttendanceIsBound()) await globals.syncHiringAttendanceService();
  // Only a strict true passes: an absent service or operation yields undefined, hence false. City
  // and permissions are tested again because either can change while the preparation runs.
  return (await globalThis.TarkelHiringAttendance?.prepareCityDuty?.(code)) === true && applies();
}

async function beforeTeamAccessWorkdayLeave(): Promise<boolean> {
  if (hasExpenseInFlight()) {
    globals.showToast("Дождитесь подтверждения текущих расходов.", "warn");
    return false;
  }
  // Away from the day's screen, with nothing pending, there is nothing to flush. On the `today`
  // route the flush runs even when no write is reported as pending.
  if (globals.state.route !== "today" && !globals.hasPendingWorkdayWrites()) return true;
  try {
    return (await globals.flushWorkdayPending()) === true;
  } catch {
    return false;
  }
}

const TEAM_ACCESS: TeamAccessHost = {
  getTeamAccessContext,
  currentTeamAccessCity: () => globals.currentCity(),
  // The second comparison makes this choice fail if another city was selected during the wait.
  selectTeamAccessCity: async (code) => (await globals.selectCity(code)) === true && globals.currentCity() === code,
  loadTeamAccessStyle: () => globals.loadRouteStyle(versioned("/assets/team-access.css")),
  settleTeamAccessSettingsRoute,
  prepareTeamAccessAttendance,
  teamAccessAttendanceHost: () => globals.hiringAttendancePanelHost(),
  beforeTeamAccessWorkdayLeave,
};

/** The page carries the settings root, which links its own modules and publishes their ready promises. */
export function startSettingsRuntime(): void {
  const bridge = Object.freeze({
    ...forward("getState", "getElements", "openProfileDialog", "readJsonSafe", "escapeHtml", "skeletonHtml"),
    ...forward("errorStateHtml", "showToast", "askConfirm", "frontendApiFunction", "fetchRetry"),
    ...forwardWords(`installedAppVersion runningInApk pwaIosInstallHint openExpenseDialog openInterviewDialog
      openHomebCityDrill openInterviewEditDialog setPortalTab loadMyAddonSales openCheckDialogForToday
      openAddonSaleDialog ensureCities cityDot roleLabelTone formatShortDate findEmployeeByName cityDateIso addDaysIso
      ensureLateModuleBound callReadyModuleApi`),
    getLiveSyncQuiet: () => globals.liveSyncQuiet,
    pluralRu: pluralize,
    tryOpenWorkdayExit,
    ...TEAM_ACCESS,
  });
  exposeUntyped({ TarkelSettingsRuntimeBridge: bridge });
  const runtime = globalThis.TarkelSettingsRuntime?.bind(bridge) ?? null;
  // This one settled promise stands in for each ready name when the runtime is absent, so code
  // that waits for them goes on with null instead of hanging.
  const nothingReady = Promise.resolve(null);
  exposeLive("SETTINGS_RUNTIME_API", () => runtime);
  exposeLive("SETTINGS_RUNTIME_EMPTY_READY", () => nothingReady);
  if (runtime) return;
  console.error("[startup] settings runtime is unavailable");
  for (const name of words(READY_NAMES)) exposeLive(name, () => nothingReady);
}
