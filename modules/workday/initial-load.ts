import type { WorkdayScope } from "../../contracts/workday";
import { warnOnFailure } from "../../lib/async";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint, paintText } from "../../lib/dom/paint";
import { parseAddonDay } from "../../lib/domain/addons";
import { isIsoDate } from "../../lib/domain/dates";
import { rowIsEmpty, showsOneDay } from "../../lib/domain/workday-row";
import { globals } from "../../lib/globals";
import type { Timer, WorkdayContext } from "./context";
import { render, showSaveState } from "./controller/painting";
import { lockPlanField } from "./day-read";
import { isSnapshotCurrent } from "./merge/read-display";

const RETRY_PAUSES_MS = [350, 1000, 2500];

const FAILURE_VIEW = html`
  <div class="empty" data-workday-load-error role="alert">
    ${icon("wifi-off")}
    <strong>Не удалось загрузить рабочий день</strong>
    <p>Проверь соединение и повтори. Черновики не будут потеряны.</p>
    <button type="button" class="btn" data-workday-retry>Повторить</button>
  </div>`;

/** The one way onto a business day: its draft at once, then the server's state laid under it. */
export function createInitialLoad(context: WorkdayContext) {
  const { host, view, state, parts } = context;
  let retryTimer: Timer | undefined;
  let retries = 0;
  let retryScope = "";

  const isOnScreen = (scope: WorkdayScope) => showsOneDay(state) && context.currentWorkdayScope() === scope;

  /** The business date in force, or the empty text when there is none. */
  function ensureWorkdayDate(): string {
    if (isIsoDate(state.date)) return state.date;
    const field = document.querySelector<HTMLInputElement>("#businessDate");
    const date = [field?.value.trim(), host.city.businessDate()].find(isIsoDate);
    if (!date) return "";
    state.date = date;
    if (field && field.value !== date) field.value = date;
    return date;
  }

  function resetRetries(scope: WorkdayScope): void {
    context.clearTimer(retryTimer);
    retries = 0;
    retryScope = scope;
  }

  function scheduleRetry(scope: WorkdayScope): false {
    if (!isOnScreen(scope)) return false;
    context.clearTimer(retryTimer);
    const pause = RETRY_PAUSES_MS[retries++];
    if (pause) retryTimer = context.setTimer(() => isOnScreen(scope) && void loadWorkDay(), pause);
    else if (state.rows.every(rowIsEmpty)) {
      paint(context.elements.betaList, FAILURE_VIEW);
      context.elements.betaList?.closest(".workday")?.classList.remove("is-awaited");
    }
    return false;
  }

  function areChecksCurrent(): boolean {
    const checks = state._workdayChecksReadStatus;
    return (
      checks?.status === "ready" && checks.snapshotOwnerCurrent?.() === true && checks.data === state._dayChecksData
    );
  }

  /** Rows and unsent edits stay. */
  function reenter(): Promise<boolean> {
    if (!state._workdayReadStatus?.current())
      warnOnFailure("[workday receipts]", () => view.loadWorkdayReceipts(host.city.code()));
    warnOnFailure("[workday duels]", () => parts.reads.loadCityDuels());
    const merged = parts.merge.mergeServerShifts(true);
    const checks = state._workdayChecksReadStatus;
    if (checks?.status !== "pending" || !checks.current()) {
      warnOnFailure("[workday checks]", () => parts.checks.loadCityChecks({ live: true }));
    }
    return merged;
  }

  /** No figure of the previous day may be seen under the new date. */
  function resetDay(scope: WorkdayScope): void {
    if (scope !== context.getActiveWorkdayScope()) {
      Object.assign(state, { dayStatus: "open", dayClosedPersisted: false, _dayOfflineContext: undefined });
    }
    context.setActiveWorkdayScope(scope);
    context.advanceWorkdayAckGeneration();
    state.dayId = state.dayFinance = null;
    state.dayRevision = state.planManaged = state.dayRates = undefined;
    state._workdayDayScope = state._workdayFinanceState = "";
    state._workdayStructureRefreshPending = false;
    state.addonDay = parseAddonDay();
    state.deletedShifts = state.approvedBonuses = [];
    lockPlanField(context);
    parts.reads.resetForDay();
    view.clearWorkdayChecks();
  }

  function showDraft(scope: WorkdayScope): void {
    const held = state._workdayReadStatus;
    const isKnown = held?.status === "ready" && held.scope === scope && held.current();
    // Under their own city and date: rows are never carried into another day.
    if (context.getActiveWorkdayScope()) parts.drafts.persistDraft();
    parts.settlement.cancelPendingDebounces();
    resetDay(scope);
    parts.drafts.loadDraft(scope);
    if (parts.settlement.hasPendingWorkdayWrites()) showSaveState(context, "draft-saved");
    parts.merge.beginWorkdayReadDisplay(isKnown || parts.drafts.hasStoredDraft(scope));
    if (!context.isDayNear()) render(context, { persistDraft: false });
    view.updateDayStatusBadge(state.dayStatus, state.rows.filter((row) => row.savedId !== null).length);
    if (state.route === "today") paintText(globals.elements.routeTitle, host.city.title() || host.city.code());
    parts.drafts.tellOfUnsentDays();
  }

  async function readDayAndAsides(scope: WorkdayScope): Promise<boolean> {
    // A slow phone needs longer to send the requests than to draw a few cards. A first paint that waits for the day
    // itself must not be waited for.
    if (!context.isDayNear() && parts.drafts.hasStoredDraft(scope)) await context.nextPaint();
    if (context.currentWorkdayScope() !== scope) return false;
    const merged = parts.merge.mergeServerShifts(true);
    // A forced read leaves a moment later. It must not queue behind the others for one of the browser's connections.
    await undefined;
    warnOnFailure("[workday directory]", () => globals.ensureDirectory());
    warnOnFailure("[workday checks]", () => parts.checks.loadCityChecks());
    void merged.then(context.nextPaint).then(() => isOnScreen(scope) && readWhatCanWait());
    return merged;
  }

  function readWhatCanWait(): void {
    warnOnFailure("[workday presence]", () => globals.presenceTouch());
    warnOnFailure("[workday receipts]", () => view.loadWorkdayReceipts(host.city.code()));
    warnOnFailure("[workday duels]", () => parts.reads.loadCityDuels(true));
  }

  async function loadWorkDay(): Promise<boolean> {
    const restoring = context.draftsRestoring();
    if (restoring) await restoring;
    const hasDate = ensureWorkdayDate() !== "";
    const scope = context.currentWorkdayScope();
    if (scope !== retryScope) resetRetries(scope);
    if (!hasDate) {
      console.warn("[workday date]", new Error("Business date is unavailable"));
      return scheduleRetry(scope);
    }
    const held = state._workdayReadStatus;
    const isSameDay = context.getActiveWorkdayScope() === scope;
    // Unsent edits of the day on screen stay where they are: loading their own draft over them gains nothing.
    const isReentry =
      isSameDay &&
      held !== undefined &&
      (held.current() || parts.settlement.hasPendingWorkdayWrites() || (isSnapshotCurrent(held) && areChecksCurrent()));
    if (!isReentry) {
      parts.checks.invalidateChecksRequest();
      try {
        showDraft(scope);
      } catch (error) {
        console.warn("[workday initial render]", error);
        return scheduleRetry(scope);
      }
    }
    const isAdmitted = await (isReentry ? reenter() : readDayAndAsides(scope));
    if (isAdmitted && scope === retryScope) resetRetries(scope);
    const isCold = state._workdayDayScope !== scope || !isReentry;
    return isAdmitted || (isCold && scheduleRetry(scope));
  }

  return {
    ensureWorkdayDate,
    loadWorkDay,
    /** The operator asks again after the retries were used up. */
    retryLoad() {
      resetRetries(context.currentWorkdayScope());
      return loadWorkDay();
    },
    refreshDayStatus: (force = false) =>
      context.isActiveWorkdayScope() ? parts.merge.mergeServerShifts(force) : loadWorkDay(),
  };
}
