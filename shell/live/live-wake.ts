import { isPauseOver } from "../../lib/async";
import { invalidateEmployeeRoster } from "../directory/roster";
import { visits } from "../routing/visits";
import { state } from "../state";
import { showToast } from "../toast/toast";
import { checkAccess, demandAccessCheck } from "./access-check";
import { liveRefresh } from "./live-refresh";

const RECHECK_AFTER_HIDDEN_MS = 120_000;
const WAKE_GAP_MS = 3000;
/** A tap only revives a timer that has been silent this long. */
const SILENT_TIMER_MS = 15_000;
const LONGEST_RECHECK_PAUSE_MS = 60_000;
const FIRST_RECHECK_PAUSES_MS = [3000, 15_000];

/** "return": the person or the network came back. "timer": a tick found the access check still open. */
type WakeCause = "return" | "interaction" | "timer";

interface LiveClock {
  restartTimer(): void;
  hasTimer(): boolean;
  lastTickAt(): number;
  tick(): Promise<void>;
}

/** What happens when the page comes back: after a long absence the rights are checked before anything is read. */
export function createLiveWake(clock: LiveClock): (cause: WakeCause) => Promise<void> | undefined {
  let running: Promise<void> | undefined;
  let lastWakeAt = 0;
  /** The attempts at the open access check. A network without internet fails them for hours. */
  let attempts = 0;
  let nextTimerAttemptAt = 0;

  function isAdmitted(cause: WakeCause): boolean {
    if (attempts && cause === "return") return true;
    if (!isPauseOver(lastWakeAt + WAKE_GAP_MS, WAKE_GAP_MS)) return false;
    if (cause === "timer") return navigator.onLine && isPauseOver(nextTimerAttemptAt, LONGEST_RECHECK_PAUSE_MS);
    return (
      cause === "return" ||
      liveRefresh.awaitsAccess ||
      isPauseOver(clock.lastTickAt() + SILENT_TIMER_MS, SILENT_TIMER_MS)
    );
  }

  async function confirmAccess(): Promise<boolean> {
    liveRefresh.controller?.abort();
    const isFirstAttempt = attempts === 0;
    if (isFirstAttempt) invalidateEmployeeRoster({ clear: true });
    const outcome = await checkAccess();
    if (outcome === "unreachable") {
      if (isFirstAttempt) showToast("Не удалось проверить доступ. Проверь подключение и повтори", "error");
      nextTimerAttemptAt = Date.now() + (FIRST_RECHECK_PAUSES_MS[attempts++] ?? LONGEST_RECHECK_PAUSE_MS);
    } else {
      attempts = 0;
      nextTimerAttemptAt = 0;
    }
    return outcome === "confirmed";
  }

  async function catchUp(): Promise<void> {
    if (liveRefresh.awaitsAccess && !(await confirmAccess())) return;
    visits.openScreen()?.resume?.();
    clock.tick().catch(() => {});
  }

  return (cause) => {
    if (document.hidden || state.bootHalted) return undefined;
    // Hiding the page stopped the timer; a wake that is turned away below must not leave it stopped.
    if (!clock.hasTimer()) clock.restartTimer();
    // The device's clock may have been set back meanwhile.
    const hiddenFor = liveRefresh.hiddenAt && Math.abs(Date.now() - liveRefresh.hiddenAt);
    liveRefresh.hiddenAt = 0;
    const mustRecheck = state.offlineStartup || hiddenFor > RECHECK_AFTER_HIDDEN_MS;
    if (mustRecheck && !liveRefresh.awaitsAccess) demandAccessCheck();
    if (state.offlineStartup && !navigator.onLine) return undefined;
    if (running || !isAdmitted(cause)) return running;

    lastWakeAt = Date.now();
    clock.restartTimer();
    running = catchUp().finally(() => {
      running = undefined;
    });
    return running;
  };
}
