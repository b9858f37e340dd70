// The workday: one city's business day, kept between the operator's hands, the device and the server.
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import { warnOnFailure } from "../../lib/async";
import { defineScreen } from "../../lib/define-entry";
import { isNarrowScreen } from "../../lib/dom/dom";
import { globals } from "../../lib/globals";
import { publish } from "../../lib/publish";
import { wireAddonCorrection } from "./addons/addon-correction";
import { createBridge } from "./bridge";
import { wireCardClicks } from "./card-clicks";
import { addRow, wireWorkdayControls } from "./card-fields";
import { wireCheckDelivery } from "./check-delivery";
import { openCheckDeliveryIncident } from "./check-delivery/incident-opener";
import { wireDayClosing } from "./closing";
import { followDayPlan } from "./day-plan";
import { createLeaving } from "./leaving";
import { engine, host, state, takePage } from "./page";
import { wireReceipts } from "./proofs";
import { wireRangeReports } from "./range-reports/controls";
import { exitRangeMode, loadWorkRange } from "./range-reports/range-mode";
import { startStripTiles } from "./strip-tiles";
import { setupBandEditor } from "./summary-band";
import { renderBetaView, startBoard, tickMinutes } from "./view/board";
import { refreshPlanCard } from "./view/plan-card";
import { restartWeatherLine } from "./view/weather-line";

function load(): Promise<unknown> {
  return Promise.all([state.rangeMode && loadWorkRange(), engine.loadWorkDay()]);
}

function open({ signal }: Visit): Promise<unknown> {
  restartWeatherLine();
  const loading = load();
  void globals.ensureDirectory();
  tickMinutes(signal);
  return loading;
}

async function reload({ moved, cursorPrimed, canContinue }: LiveReloadContext): Promise<boolean> {
  // Never side by side: a photographer's first check opens a shift, which the merge has to see.
  const applied = (await engine.loadCityChecks({ live: true })) && canContinue() && (await engine.mergeServerShifts());
  if (!applied || !canContinue()) return false;
  if (moved || cursorPrimed) {
    warnOnFailure("[workday] history", () => globals.loadAuditContext?.("workday", true, { quiet: true }));
  }
  refreshPlanCard(canContinue);
  return true;
}

function resume(): void {
  // The check of the rights that may precede a wake begins by clearing the roster.
  void globals.ensureDirectory();
  if (navigator.onLine && !state.dayClosedPersisted) engine.resumeWorkdayWrites();
}

function leaveRange(): void {
  if (state.rangeMode) exitRangeMode();
}

function add(): void {
  // A period hides the cards, and the new one with them.
  leaveRange();
  addRow();
}

export default defineScreen({
  routes: ["today"],
  offers: ["loadWorkdayScreenModule", "openCheckDeliveryIncident", "resolveConflicts"],
  ifLoaded: [
    "loadWorkDay",
    "refreshDayStatus",
    "mergeServerShifts",
    "loadCityChecks",
    "hasPendingWorkdayWrites",
    "pendingSaveError",
    "hasStoredDraft",
    "scheduleRowSave",
    "schedulePlanSave",
    "repaintWorkday",
  ],
  trueUntilLoaded: ["flushWorkdayPending"],
  mount(mountedHost) {
    takePage(mountedHost, createBridge(mountedHost));
    startStripTiles();
    setupBandEditor();
    startBoard();
    wireWorkdayControls();
    wireCardClicks();
    wireDayClosing();
    wireReceipts();
    wireCheckDelivery();
    wireAddonCorrection();
    wireRangeReports();
    followDayPlan();
    const record = publish("TarkelWorkdayScreen", engine);

    return {
      ...engine,
      loadWorkdayScreenModule: async () => record,
      openCheckDeliveryIncident,
      repaintWorkday: () => (state.rangeMode ? void loadWorkRange() : renderBetaView({ summaryOnly: true })),

      open,
      reload,
      mergesEveryMs: 3000,
      liveCity: host.city.code,
      resume,
      keepDraft: () => engine.persistDraft(),
      mayLeave: createLeaving(host, engine),
      cityChanged: load,
      dateChanged: load,
      add,
      // On a wide screen the toolbar has its own button for a new shift.
      canAdd: isNarrowScreen,
      // Home's «Выход»: asked once the day has loaded.
      reveal: ({ kind }) => kind === "new-shift" && add(),
      close: leaveRange,
    };
  },
});
