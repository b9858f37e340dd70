// What the engine, which knows no page, is handed of this one.
import type { Host } from "../../contracts/host";
import type { ReadContext } from "../../contracts/workday";
import { isBooting, nextPaint } from "../../lib/dom/first-frame";
import { paintText } from "../../lib/dom/paint";
import { cityOperationalDateIso } from "../../lib/domain/dates";
import { DRAFTS_PREFIX } from "../../lib/domain/workday-drafts";
import { durableStorage, restoreDurable, wasRestored } from "../../lib/durable-storage";
import { globals } from "../../lib/globals";
import { newClientKey } from "../../lib/net/client-key";
import { isDayOnItsWay } from "../../lib/net/early-reads";
import { focusLastWorkdayRow, preserveWorkdayFocus } from "./card-fields";
import { refreshRevenueChecksBadges, renderChecksMismatch } from "./check-delivery/reconciliation";
import { renderChecksBoard } from "./checks/board";
import { clearWorkdayChecks } from "./checks/reset";
import { notifyDayClosedOnce, updateDayStatusBadge } from "./closing/day-status";
import type { WorkdayBridge } from "./context";
import { loadWorkdayReceipts, renderCheckDeliveryAttention, updateFinanceMetrics } from "./late";
import { elements, state } from "./page";
import { createLiveReplyReader } from "./repeated-replies";
import { renderBetaView } from "./view/board";
import { paintCardsSoon } from "./view/card-list";
import { typingPause } from "./view/keystroke";
import { renderMetrics, updateHistoryButtons, updateLabels } from "./view/metrics";
import { canWriteWorkday } from "./write-right";

/**
 * Remembers who was looking at what when a read of the checks began, so that a late answer can be
 * dropped. current() builds the key anew and compares it with the remembered one. The profile is
 * compared by identity, so another object with equal contents also ends the context.
 */
function captureWorkdayChecksReadContext(live = false): ReadContext {
  const { profile } = state;
  // The signal is taken once, so this context follows the live tick that started it and not a
  // controller set later. Without live there is no signal, and only the other conditions count.
  const signal = live ? globals.liveTickAbortController?.signal : undefined;
  // Packed into one string because two arrays with equal contents would never be equal under ===.
  const describe = () => JSON.stringify([globals.routeRenderEpoch, globals.liveRouteScopeKey("today")]);
  const key = describe();
  return {
    key,
    current: () => !state.bootHalted && !signal?.aborted && state.profile === profile && describe() === key,
  };
}

function applicationMembers({ city, transport, toast, confirm, danger, signal }: Host) {
  // These functions are read out of globals once, when the bridge is built, so they must already
  // be there. A later replacement in globals does not reach the engine.
  const { cityCurrencySymbol, formatMoney, setWorkdaySaveState, reportWorkdaySaveError, presenceTouch } = globals;
  const { ensureDirectory, findEmployeeById, findEmployeeByIdentity, normalizeCamera, rememberCamera } = globals;
  return {
    ...{ cityCurrencySymbol, formatMoney, setWorkdaySaveState, reportWorkdaySaveError, presenceTouch },
    ...{ ensureDirectory, findEmployeeById, findEmployeeByIdentity, normalizeCamera, rememberCamera },
    signal,
    currentCity: city.code,
    currentCityTitle: city.title,
    readJsonSafe: transport.readJsonSafe,
    readLiveReply: createLiveReplyReader(transport.readJsonSafe),
    showToast: toast,
    askConfirm: confirm,
    askDangerAction: danger,
  };
}

export function createBridge(mountedHost: Host): WorkdayBridge {
  const drafts = durableStorage(DRAFTS_PREFIX);
  // Holds a promise only while stored drafts are still being brought back, and is emptied when
  // that succeeds.
  let restoring: Promise<unknown> | undefined;
  if (!wasRestored(DRAFTS_PREFIX)) restoring = restoreDurable(DRAFTS_PREFIX).then(() => (restoring = undefined));
  return {
    ...applicationMembers(mountedHost),
    // State, elements and storage are handed over as functions, so the engine asks for them at the
    // moment of use.
    getState: () => state,
    getElements: () => elements,
    getDocument: () => document,
    storage: () => drafts.storage,
    // A function, because the variable changes after the bridge is built; a plain value would keep
    // the first promise for good.
    draftsRestoring: () => restoring,
    draftsKept: drafts.whenKept,
    isDayNear: () => isBooting() && isDayOnItsWay(),
    typingPause,
    nextPaint,
    // Wrapped because the browser's fetch fails when called as a method of another object, which
    // bridge.fetch(url) would do.
    fetch: (url, init) => fetch(url, init),
    isOnline: () => navigator.onLine,
    createId: newClientKey,
    cityOperationalDateIso,
    captureWorkdayChecksReadContext,
    // void drops whatever the painting returns, so the engine gets nothing to wait for.
    setRouteTitle: (title) => void paintText(globals.elements.routeTitle, title),
    // Unlike the members above, this one is looked up in globals at each call, so it may be set
    // after the bridge is built.
    celebrateWorkdayGame: (game, identity) => globals.celebrateWorkdayGame(game, identity),
    reportWorkdayReadError: (area, error) => console.warn(`[${area}]`, error),

    canWriteWorkday,
    notifyWorkdayClosed: notifyDayClosedOnce,
    updateDayStatusBadge,
    updateFinanceMetrics,
    loadWorkdayReceipts,

    renderBetaView,
    withPreservedFocus: preserveWorkdayFocus,
    focusLastWorkdayRow,
    renderWorkdayMetrics: renderMetrics,
    updateWorkdayLabels: updateLabels,
    updateWorkdayHistoryButtons: updateHistoryButtons,
    // A card is drawn in one piece and only its differences reach the page, so all its updaters are one.
    renderWorkdayComputedCells: paintCardsSoon,
    updateWorkdayMobileCardLabels: paintCardsSoon,
    paintRevenueTiles: paintCardsSoon,

    clearWorkdayChecks,
    refreshRevenueChecksBadges,
    renderCheckDeliveryAttention,
    renderChecksMismatch,
    // An input inside a check row is itself the sign of editing; no separate flag is kept that
    // could disagree with the page.
    workdayCheckEditing: () => document.querySelector("[data-check-row] input") !== null,
    // The condition is asked twice: before painting, so that an outdated snapshot is not drawn,
    // and afterwards, so that the caller learns whether to go on. Without a condition it paints
    // and answers true.
    async renderChecksBoard(snapshot, canContinue = () => true) {
      if (canContinue()) renderChecksBoard(snapshot);
      return canContinue();
    },
  };
}
