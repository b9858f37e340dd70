// The workday: one city's business day, kept between the operator's hands, the device and the server.
import type { LiveReloadContext } from "../../contracts/live";
import type { Visit } from "../../contracts/screen";
import { sleep, warnOnFailure } from "../../lib/async";
import { defineScreen } from "../../lib/define-entry";
import { nextPaint } from "../../lib/dom/first-frame";
import { globals } from "../../lib/globals";
import { publish } from "../../lib/publish";
import { wireCardClicks } from "./card-clicks";
import { addRow, wireWorkdayControls } from "./card-fields";
import { followDayPlan } from "./day-plan";
import { exitRangeMode, loadWorkRange, openCheckDeliveryIncident, revealRecord, startLateParts } from "./late";
import { createLeaving } from "./leaving";
import { elements, engine, host, state, takePage } from "./page";
import { startStripTiles } from "./strip-tiles";
import { hydrateAvatars } from "./view/avatars";
import { paintBoard, startBoard, tickMinutes } from "./view/board";
import { dayView } from "./view/day-view";
import { whenIdle } from "./view/idle";
import { paintedOnce, typingPause } from "./view/keystroke";
import { refreshPlanCard } from "./view/plan-card";
import { paintTurnedDay } from "./view/turned-day";
import { restartWeatherLine } from "./view/weather-line";

/** Every check and every sum moves the cursor, and the history comes whole: a busy evening shares one read. */
const HISTORY_GAP_MS = 5000;

/** The board of the day's checks reads the stuck ones too, but only when it is painted: one more of them changes no check. */
const INBOX_GAP_MS = 15_000;

/** What was read beside the cards before this moment may lack a change. */
let changedSince: number | undefined;

function showChanges(isOutdated = false): void {
  const options = { quiet: true, currentSince: isOutdated ? changedSince : undefined };
  warnOnFailure("[workday] history", () => globals.loadAuditContext("workday", isOutdated, options));
}

/** A read for the parts beside the cards: once in `gapMs`, and in a pause of the typing. */
function sideRead(gapMs: number, read: () => unknown): () => Promise<void> {
  let readAt = 0;
  let isDue = false;
  return async () => {
    if (isDue) return;
    isDue = true;
    await sleep(Math.min(gapMs, readAt + gapMs - Date.now()));
    await typingPause();
    isDue = false;
    // Who has left meanwhile gets it with the next visit.
    if (state.route !== "today") return;
    readAt = Date.now();
    read();
  };
}

const showChangesSoon = sideRead(HISTORY_GAP_MS, () => showChanges(true));
const showStuckChecksSoon = sideRead(INBOX_GAP_MS, () => void engine.loadCheckDeliveryInbox(true, changedSince));

async function load(): Promise<void> {
  // The time zone's formatter is dear, and the first frame does without it.
  whenIdle(paintTurnedDay);
  await Promise.all([state.rangeMode && loadWorkRange(), engine.loadWorkDay()]);
  if (globals.canSeeHistory()) whenIdle(() => showChanges());
}

function open({ signal }: Visit): Promise<unknown> {
  restartWeatherLine();
  const loading = load();
  void nextPaint().then(() => signal.aborted || globals.ensureDirectory());
  tickMinutes(signal);
  return loading;
}

async function reload({ moved, cursorPrimed, currentSince, canContinue }: LiveReloadContext): Promise<boolean> {
  await typingPause();
  if (!canContinue()) return false;
  // The first look at the cursor comes right after the opening, whose own reads are mostly as good.
  const isKnown = cursorPrimed && engine.isKnownSince(currentSince);
  // Never side by side: a photographer's first check opens a shift, which the merge has to see.
  const applied =
    isKnown ||
    (await paintedOnce(async () => {
      const hasChecks = await engine.loadCityChecks({ live: true });
      // Also without them: else nothing says that the cards grow old.
      return canContinue() && (await engine.mergeServerShifts()) && hasChecks;
    }));
  if (!applied || !canContinue()) return false;
  if (moved || cursorPrimed) {
    changedSince = currentSince;
    void showChangesSoon();
    void showStuckChecksSoon();
  }
  refreshPlanCard(canContinue);
  return true;
}

function resume(): void {
  // The check of the rights that may precede a wake begins by clearing the roster.
  void globals.ensureDirectory();
  if (navigator.onLine && !state.dayClosedPersisted) engine.resumeWorkdayWrites();
}

async function leaveRange(): Promise<void> {
  if (state.rangeMode) await exitRangeMode();
}

/** False on a closed day, which says so itself. */
async function add(): Promise<boolean> {
  // A period hides the cards, and the new one with them.
  if (state.rangeMode) await leaveRange();
  addRow();
  return !state.dayClosedPersisted;
}

export default defineScreen({
  routes: ["today"],
  offers: ["loadWorkdayScreenModule", "openCheckDeliveryIncident", "resolveConflicts"],
  ifLoaded: [
    "loadWorkDay",
    "refreshDayStatus",
    "mergeServerShifts",
    "hasPendingWorkdayWrites",
    "pendingSaveError",
    "hasStoredDraft",
    "repaintWorkday",
    "hydrateEmployeeAvatars",
  ],
  trueUntilLoaded: ["flushWorkdayPending", "sendWorkdayPending"],
  mount(mountedHost) {
    takePage(mountedHost, dayView);
    startStripTiles();
    startBoard();
    wireWorkdayControls();
    wireCardClicks();
    void startLateParts(elements.todayPage);
    followDayPlan();
    const record = publish("TarkelWorkdayScreen", engine);

    return {
      ...engine,
      loadWorkdayScreenModule: async () => record,
      openCheckDeliveryIncident,
      hydrateEmployeeAvatars: () => hydrateAvatars(state),
      repaintWorkday: () => (state.rangeMode ? void loadWorkRange() : paintBoard({ summaryOnly: true })),

      open,
      reload,
      mergesEveryMs: 3000,
      liveCity: host.city.code,
      resume,
      keepDraft: () => engine.persistDraft(),
      mayLeave: createLeaving(host, engine),
      cityChanged: load,
      dateChanged: load,
      // "new-shift" is Home's and the «+» menu's «Выход»: asked once the day has loaded.
      reveal: (target) => (target.kind === "new-shift" ? add() : revealRecord(target)),
      close: leaveRange,
    };
  },
});
