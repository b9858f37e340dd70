/*
 * Joins the workday screen module to the page. The bridge carries the module's calls out to other
 * globals, along with a write permission, a staleness guard for reads and a way to paint the
 * checks board; the facades carry the page's calls in. Effects called early wait for the module,
 * while answers fall back at once to fixed values that report nothing pending and nothing done.
 */
import type { DayChecksSnapshot } from "../../../contracts/checks";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { ReadContext } from "../../../contracts/workday";
import { latestCheckTimeIndex } from "../../../lib/domain/checks";
import { blankRow, rowIsEmpty } from "../../../lib/domain/workday-row";
import { expose, globals } from "../../../lib/globals";
import { newClientKey } from "../../../lib/net/client-key";
import { callGlobal, forward, forwardUntyped } from "../bridge";
import { exposeFacades, linkModule } from "../link";

const ROLES_THAT_ONLY_LOOK = ["employee", "recruiter", "viewer", "observer"];

/** One right covers every write of the day. The server checks it again. */
function canWriteWorkday(): boolean {
  const { profile } = globals.state;
  // Without a role, as when no profile is loaded, the answer is no.
  if (!profile?.role || globalThis.TarkelObserverMode?.isReadOnly()) return false;
  // The role and the access role are both tested, and one match in either is enough to forbid
  // writing.
  const onlyLooks = [profile.role, profile.access_role ?? ""].some((role) => ROLES_THAT_ONLY_LOOK.includes(role));
  const { hiring_only, read_only, read_only_admin, ro, mustChangePassword } = profile;
  return !(onlyLooks || hiring_only || read_only || read_only_admin || ro || mustChangePassword);
}

/**
 * Takes a guard before a read starts, so its result can be dropped if the screen has changed. The
 * key joins the render epoch with the scope of the `today` route. `current()` holds while that key
 * comes out the same, boot has not halted, a live read's tick is not aborted, and the profile is
 * the very same object: replacing it with an equal copy also makes the read stale.
 */
function captureWorkdayChecksReadContext(live = false, { cityScoped = true } = {}): ReadContext {
  const { state } = globals;
  const { profile } = state;
  // The signal is captured now, so the read stays tied to its own tick even if a later one
  // installs a new controller.
  const signal = live ? globals.liveTickAbortController?.signal : undefined;
  const describe = () => JSON.stringify([globals.routeRenderEpoch, globals.liveRouteScopeKey("today", { cityScoped })]);
  const key = describe();
  return {
    key,
    current: () => !state.bootHalted && !signal?.aborted && state.profile === profile && describe() === key,
  };
}

/** Paints in the turn of the call when the checks module is there, as it normally is. */
async function renderChecksBoard(data: DayChecksSnapshot, canContinue: StillCurrent = () => true): Promise<boolean> {
  // The wait happens only when the module is not bound yet. The test after it covers both a module
  // that never came and a screen that changed during the wait.
  if (!globals.WORKDAY_CHECKS_API) await globals.TarkelWorkdayChecksReady;
  if (!globals.WORKDAY_CHECKS_API || !canContinue()) return false;
  globals.renderChecksBoard(data);
  return canContinue();
}

export function startWorkdayScreen(): void {
  const screen = linkModule({
    name: "TarkelWorkdayScreen",
    file: "workday-screen",
    load: "start",
    publishReady: true,
    bridge: {
      ...forwardUntyped(["escapeHtml", "renderWorkdayDuelsPage"]),
      ...forward("getState", "getElements", "getDocument", "storage", "readJsonSafe", "formatMoney", "showToast"),
      ...forward("currentCity", "currentCityTitle", "cityCurrencySymbol", "cityOperationalDateIso"),
      ...forward("askConfirm", "askDangerAction", "setWorkdaySaveState", "reportWorkdaySaveError", "presenceTouch"),
      ...forward("ensureDirectory", "findEmployeeById", "findEmployeeByIdentity"),
      ...forward("cameraOptions", "normalizeCamera", "rememberCamera"),
      ...forward("renderBetaView", "focusLastWorkdayRow", "clearWorkdayChecks", "refreshRevenueChecksBadges"),
      ...forward("renderCheckDeliveryAttention", "renderChecksMismatch"),
      ...forward("loadWorkdayReceipts", "updateFinanceMetrics", "updateDayStatusBadge"),
      // The wrapper calls `fetch` as a plain function. Placed on the bridge directly, it would be
      // called with the bridge as `this`, which browsers reject.
      fetch: (url, init) => fetch(url, init),
      isOnline: () => navigator.onLine,
      createId: newClientKey,
      canWriteWorkday,
      captureWorkdayChecksReadContext,
      renderChecksBoard,
      setTodayHasChecks: (hasChecks) => document.getElementById("todayPage")?.classList.toggle("has-checks", hasChecks),
      workdayCheckEditing: () => document.querySelector("[data-check-row] input") !== null,
      withPreservedFocus: (repaint) => globals.preserveWorkdayFocus(repaint),
      renderWorkdayMetrics: () => globals.renderMetrics(),
      updateWorkdayLabels: () => globals.updateLabels(),
      updateWorkdayHistoryButtons: () => globals.updateHistoryButtons(),
      renderWorkdayComputedCells: (card, row) => globals.renderComputedCells(card, row),
      updateWorkdayMobileCardLabels: (card, row) => globals.updateMobileCardLabels(card, row),
      renderWorkdayOverview: (route) => globals.ROUTES[route]?.page === "overview" && globals.renderOverview?.(route),
      paintRevenueTiles: () => globals.paintRevTiles(),
      setRouteTitle(title) {
        const heading = globals.elements.routeTitle;
        // Assigning `textContent` replaces the text node even when the words are equal, so an
        // unchanged title is left alone.
        if (heading && heading.textContent !== title) heading.textContent = title;
      },
      notifyWorkdayClosed: () => globals.notifyDayClosedOnce(),
      celebrateWorkdayGame: (game, identity) => callGlobal("celebrateWorkdayGame", game, identity),
      reportWorkdayReadError: (area, error) => console.warn(`[${area}]`, error),
    },
  });
  const no = () => false;
  const nothing = () => undefined;

  expose({ canWriteWorkday, rowIsEmpty, latestCheckTimeIndex, loadWorkdayScreenModule: screen.load });
  // An effect called before the binding runs with its original arguments once the module is ready;
  // if the module never comes, its promise resolves to undefined.
  exposeFacades("workday-screen", {
    ...screen.effects(
      "loadWorkDay",
      "refreshDayStatus",
      "mergeServerShifts",
      "flushWorkdayPending",
      "resolveConflicts",
    ),
    ...screen.effects("ensureBusinessDayId", "loadCityChecks", "loadCheckDeliveryInbox", "loadDuelsWorkspace"),
    // These belong to the city and date on screen at the moment of the call, so they are never replayed later.
    ...screen.answers({
      // Each call builds a new object and asks for a new client key, so no two callers share a
      // row.
      newRow: () => ({ ...blankRow(newClientKey(), ""), category: "" }),
      hasPendingWorkdayWrites: no,
      pendingSaveError: () => "",
      scheduleRowSave: no,
      schedulePlanSave: no,
      setRowTakings: no,
      // Still a promise, so a caller that chains on the result works the same without the module.
      deleteRow: async () => false,
      resumeWorkdayWrites: nothing,
      noteWorkdayWrite: nothing,
      loadDraft: nothing,
      hasStoredDraft: no,
      persistDraft: nothing,
      saveDraft: nothing,
      addRow: nothing,
      renderBeta: nothing,
      renderCameraOptions: nothing,
      handleTableInput: async () => undefined,
      handleRouteAction: no,
      handleCameraCommit: nothing,
    }),
  });
}
