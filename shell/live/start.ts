import { isEntryField } from "../../lib/dom/dom";
import { expose, globals } from "../../lib/globals";
import { globalView } from "../global-view";
import { checkAccess } from "./access-check";
import { listenToDayLinks } from "./day-links";
import { LIVE_CALLS, LIVE_FIELDS, type LiveDeps } from "./live-deps";

/** The tap itself comes first; the reads that it revives can wait. */
const TAP_WAKE_DELAY_MS = 400;
const SAVED_START_CHECK_MS = 15_000;

let started = false;
let tapWake: ReturnType<typeof setTimeout> | undefined;
let authRequired = false;

function setAuthRequired(required: boolean): void {
  const wasRequired = authRequired;
  authRequired = required;
  globals.syncHiringAttendanceService?.();
  if (required || !wasRequired) return;
  // The check began by clearing the roster, and the badges with it.
  globals.refreshNavBadges();
}

/** Any input puts the next quiet reload off, so that it cuts off no inline save and closes no menu just opened. */
function stampInput(event: Event): void {
  if (event.type === "focusin" && !isEntryField(event.target)) return;
  globals.lastLiveEditAt = Date.now();
  globals.liveEditGeneration++;
}

function onVisibilityChange(): void {
  if (document.hidden) {
    globals.liveResumeHiddenAt = Date.now();
    globals.restartLiveSyncTimer();
  } else {
    globals.resumeLiveSync();
  }
}

/** A phone can freeze a page's timers and thaw it without any event but the next touch. */
function wakeAfterTap(): void {
  if (tapWake) return;
  tapWake = setTimeout(() => {
    tapWake = undefined;
    globals.resumeLiveSync({ interaction: true });
  }, TAP_WAKE_DELAY_MS);
}

function startLiveSync(): void {
  if (started) return;
  started = true;
  // A tab that was opened in the background is hidden from its start.
  if (document.hidden) globals.liveResumeHiddenAt = Date.now();
  globals.restartLiveSyncTimer();
  for (const input of ["input", "change", "compositionstart", "compositionend", "focusin"]) {
    document.addEventListener(input, stampInput, true);
  }
  document.addEventListener("visibilitychange", onVisibilityChange);
  for (const back of ["focus", "pageshow", "online"]) addEventListener(back, () => globals.resumeLiveSync());
  addEventListener("pointerdown", wakeAfterTap, { capture: true, passive: true });
  navigator.connection?.addEventListener("change", () => globals.restartLiveSyncTimer());
  listenToDayLinks();
}

function liveDeps(): LiveDeps {
  return globalView<LiveDeps>([...LIVE_CALLS, ...LIVE_FIELDS], {
    fetch: (url: string, init: RequestInit) => fetch(url, init),
    tickCallback: () => globals.liveSyncTick(),
    leaveForLogin: () => location.replace("/login"),
    reloadPage: () => location.reload(),
  });
}

/** The owner lies dormant until `startLiveSync`. */
export function createLiveRefresh(): void {
  if (!globalThis.TarkelLiveRefreshRuntime) throw new Error("The live refresh did not load");
  expose(globalThis.TarkelLiveRefreshRuntime.create(liveDeps()));
}

/** For the cabinet, which has no live refresh: a start from the device's copy counts as offline until it is confirmed. */
export function confirmSavedStart(): void {
  const { state } = globals;
  if (!state.offlineStartup) return;
  let isChecking = false;
  const timer = setInterval(check, SAVED_START_CHECK_MS);
  addEventListener("online", check);
  // The line may only have been slow.
  void check();

  async function check(): Promise<void> {
    if (!state.offlineStartup || state.bootHalted) return clearInterval(timer);
    if (isChecking || !navigator.onLine || document.hidden) return;
    isChecking = true;
    await checkAccess(liveDeps()).finally(() => {
      isChecking = false;
    });
  }
}

expose({
  startLiveSync,
  lastLiveEditAt: 0,
  liveEditGeneration: 0,
  liveResumeHiddenAt: 0,
  liveTickAbortController: null,
});
Object.defineProperty(globalThis, "liveResumeAuthRequired", {
  configurable: true,
  get: () => authRequired,
  set: setAuthRequired,
});
