import { state } from "../state";
import { liveSyncIntervalMs } from "./cadence";
import { liveRefresh } from "./live-refresh";
import { createLiveTick } from "./live-tick";
import { createLiveWake } from "./live-wake";

/** Keeps the open screen current with other people's changes. Creating it starts nothing. */
export function createLiveRefresh() {
  const runTick = createLiveTick();
  let timer: ReturnType<typeof setInterval> | undefined;
  let runningTick: Promise<void> | undefined;
  let lastTickAt = 0;

  /** A hidden page has no timer, so that it never wakes a phone in a pocket. */
  function restartTimer(): void {
    clearInterval(timer);
    timer = document.hidden ? undefined : setInterval(() => liveRefresh.tick(), liveSyncIntervalMs());
  }

  /** One at a time: the quiet flag is shared, and a second reload could use up a move that it never showed. */
  async function tick(): Promise<void> {
    if (runningTick || state.bootHalted) return runningTick;
    if (state.offlineStartup || liveRefresh.awaitsAccess) return wake("timer");
    lastTickAt = Date.now();
    const controller = new AbortController();
    liveRefresh.controller = controller;
    runningTick = runTick(controller.signal).finally(() => {
      liveRefresh.controller = null;
      runningTick = undefined;
    });
    return runningTick;
  }

  const wake = createLiveWake({
    restartTimer,
    hasTimer: () => timer !== undefined,
    lastTickAt: () => lastTickAt,
    tick,
  });

  return { restartTimer, tick, wake };
}
