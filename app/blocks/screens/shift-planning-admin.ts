/*
 * Links the shift planning board and passes everything it needs as functions: forwarded app calls,
 * getters over the shift tables, and timers and frames under names of the bridge's own.
 */
import { mondayOf } from "../../../lib/domain/calendar";
import { SHIFT_DAYS, SHIFT_STATUS_MAP, SHIFT_STATUSES, SHIFT_TIMES, shiftColor } from "../../../lib/domain/shift-board";
import { globals } from "../../../lib/globals";
import { createIcons } from "../bridge";
import { linkModule } from "../link";
import { exposeUntyped, forwardTo, forwardWords, operationsOf } from "../untyped";

export function startShiftPlanningAdmin(): void {
  const board = linkModule({
    name: "TarkelShiftPlanningAdmin",
    file: "shift-planning-admin",
    load: "start",
    publishReady: true,
    bridge: {
      ...forwardWords(`getDocument getWindow getState getElements ensureCities ensureDirectory resetCityScopedCaches
        renderSummaryCities renderCitySwitcher updateClock liveRenderGate renderErrorState readJsonSafe showToast
        escapeHtml addDaysIso cityDateIso makeBlockRail openBlockDetail initialsOf shortFio telHref layoutSweep
        skeletonHtml validatePhone askConfirm formatShortDate findEmployeeByName`),
      // Each getter returns the shared table itself, not a copy, so a change made to it through
      // the bridge would show everywhere.
      getShiftDays: () => SHIFT_DAYS,
      getShiftTimes: () => SHIFT_TIMES,
      getShiftStatuses: () => SHIFT_STATUSES,
      getShiftStatusMap: () => SHIFT_STATUS_MAP,
      shiftColor,
      // A getter, because the flag changes over time and a plain property would freeze its value
      // at link time.
      isLiveSyncQuiet: () => globals.liveSyncQuiet,
      request: forwardTo("fetchScoped"),
      setTimer: forwardTo("setTimeout"),
      requestFrame: forwardTo("requestAnimationFrame"),
      createIcons,
    },
  });
  // The module calls its binder `setup`. It is picked out and renamed, since spreading it would
  // publish a global with that bare name.
  exposeUntyped({
    mondayOf,
    setupShiftPlanningAdmin: operationsOf(board, { binder: "setup" }).setup,
    ...operationsOf(board, { effects: "loadShiftBoard renderShiftCities renderShiftGrid renderShiftsBeta" }),
  });
}
