import { publish } from "../../../lib/publish";
import { liveSyncIntervalMs } from "../cadence";
import { liveEditingIn } from "../holds";
import type { LiveDeps } from "../live-deps";
import { createLiveTick } from "../live-tick";
import { createLiveWake } from "../live-wake";
import { liveResumeProfileKey } from "../profile-key";

/** Keeps the open screen current with other people's changes. Creating it starts nothing. */
function create(deps: LiveDeps) {
  const { runTick, fetchLiveCursor } = createLiveTick(deps);
  let timer: ReturnType<typeof setInterval> | undefined;
  let runningTick: Promise<void> | undefined;
  let lastTickAt = 0;

  /** A hidden page has no timer, so that it never wakes a phone in a pocket. */
  function restartLiveSyncTimer(): void {
    clearInterval(timer);
    timer = document.hidden ? undefined : setInterval(() => deps.tickCallback(), liveSyncIntervalMs());
  }

  function abortLiveSyncTick(): void {
    deps.liveTickAbortController?.abort();
  }

  /** One at a time: the quiet flag is shared, and a second reload could use up a move that it never showed. */
  async function liveSyncTick(): Promise<void> {
    if (runningTick || deps.state.bootHalted) return runningTick;
    if (deps.state.offlineStartup || deps.liveResumeAuthRequired) return wake("timer");
    lastTickAt = Date.now();
    const controller = new AbortController();
    deps.liveTickAbortController = controller;
    runningTick = runTick(controller.signal).finally(() => {
      deps.liveTickAbortController = null;
      runningTick = undefined;
    });
    return runningTick;
  }

  const wake = createLiveWake(deps, {
    restartTimer: restartLiveSyncTimer,
    hasTimer: () => timer !== undefined,
    lastTickAt: () => lastTickAt,
    tick: liveSyncTick,
    abortTick: abortLiveSyncTick,
  });

  return Object.freeze({
    fetchLiveCursor,
    liveSyncTick,
    _liveSyncTickInner: runTick,
    abortLiveSyncTick,
    resumeLiveSync: ({ interaction = false } = {}) => wake(interaction ? "interaction" : "return"),
    restartLiveSyncTimer,
    liveEditingIn,
    liveResumeProfileKey,
    liveSyncIntervalMs,
  });
}

export const liveRefreshRuntime = publish("TarkelLiveRefreshRuntime", { create });

declare global {
  var TarkelLiveRefreshRuntime: typeof liveRefreshRuntime | undefined;
}
