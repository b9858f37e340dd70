import { isPauseOver } from "../../lib/async";
import { isEntryField } from "../../lib/dom/dom";
import { HOUR_MS } from "../../lib/durations";
import { expose } from "../../lib/globals";
import { SAVED_ACCESS_FORGOTTEN } from "../network/session-guard";
import { state } from "../state";
import { checkAccess } from "./access-check";
import { createLiveRefresh } from "./create-live-refresh";
import { handsRestFor, liveRefresh } from "./live-refresh";

/** The tap itself comes first; the reads that it revives can wait. */
const TAP_WAKE_DELAY_MS = 400;
const SAVED_START_CHECK_MS = 15_000;
const UNANSWERED_PAUSE_MS = 15_000;
const CHECK_HOLDS_MS = HOUR_MS;
const CHECK_LOOK_MS = 300_000;
const HANDS_REST_MS = 10_000;
const DENIALS_PAUSE_MS = 1000;

/** Lies dormant until `startLiveSync`. */
const { restartTimer, tick, wake } = createLiveRefresh();
liveRefresh.tick = tick;

let started = false;
let tapWake: ReturnType<typeof setTimeout> | undefined;

/** Any input puts the next quiet reload off, so that it cuts off no inline save and closes no menu just opened. */
function stampInput(event: Event): void {
  if (event.type === "focusin" && !isEntryField(event.target)) return;
  liveRefresh.editedAt = Date.now();
  liveRefresh.edits++;
}

function onVisibilityChange(): void {
  if (document.hidden) {
    liveRefresh.hiddenAt = Date.now();
    restartTimer();
  } else {
    void wake("return");
  }
}

/** A phone can freeze a page's timers and thaw it without any event but the next touch. */
function wakeAfterTap(): void {
  if (tapWake) return;
  tapWake = setTimeout(() => {
    tapWake = undefined;
    void wake("interaction");
  }, TAP_WAKE_DELAY_MS);
}

export function startLiveSync(): void {
  if (started) return;
  started = true;
  // A tab that was opened in the background is hidden from its start.
  if (document.hidden) liveRefresh.hiddenAt = Date.now();
  restartTimer();
  for (const input of ["input", "change", "compositionstart", "compositionend", "focusin"]) {
    document.addEventListener(input, stampInput, true);
  }
  document.addEventListener("visibilitychange", onVisibilityChange);
  for (const back of ["focus", "pageshow", "online"]) addEventListener(back, () => wake("return"));
  addEventListener("pointerdown", wakeAfterTap, { capture: true, passive: true });
  navigator.connection?.addEventListener("change", restartTimer);
  keepSignInChecked();
}

/**
 * A start without a network rests on the last check of the sign-in, for a day. A page may stay open for much longer, and has to
 * ask anew while it runs.
 */
export function keepSignInChecked(): void {
  let isChecking = false;
  let isForgotten = false;
  let renewal: ReturnType<typeof setTimeout> | undefined;

  /** A screen may have been refused several reads at once. */
  function checkSoon(pause = DENIALS_PAUSE_MS): void {
    clearTimeout(renewal);
    renewal = setTimeout(check, pause);
  }

  async function check(): Promise<void> {
    const isFresh = !isForgotten && !isPauseOver(state.authenticatedProfileAt + CHECK_HOLDS_MS, CHECK_HOLDS_MS);
    if (isFresh || isChecking || document.hidden || !navigator.onLine) return;
    if (state.bootHalted || state.offlineStartup || liveRefresh.awaitsAccess) return;
    isChecking = true;
    const outcome = await checkAccess().finally(() => {
      isChecking = false;
    });
    if (outcome === "confirmed") isForgotten = false;
    // Another refusal has overtaken it, or nobody has answered: a photographer who was moved can enter no check until then.
    else if (isForgotten) checkSoon(outcome === "ended" ? DENIALS_PAUSE_MS : UNANSWERED_PAUSE_MS);
  }
  document.addEventListener("visibilitychange", check);
  for (const back of ["pageshow", "online"]) addEventListener(back, check);
  // A tab that stays in front for days hears none of these. Other rights begin a new page, and not under somebody's hands.
  setInterval(() => handsRestFor(HANDS_REST_MS) && check(), CHECK_LOOK_MS);

  addEventListener(SAVED_ACCESS_FORGOTTEN, () => {
    isForgotten = true;
    checkSoon();
  });
}

/** For the cabinet, which has no live refresh: a start from the device's copy counts as offline until it is confirmed. */
export function confirmSavedStart(): void {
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
    await checkAccess().finally(() => {
      isChecking = false;
    });
  }
}

expose({
  resumeLiveSync: () => wake("return"),
  confirmSignIn: async () => (await checkAccess()) === "confirmed",
});
