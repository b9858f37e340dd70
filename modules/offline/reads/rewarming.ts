// Once per sign-in, what the person had saved is read again, so that it is today's when the network goes.
import { waitAtMost } from "../../../lib/async";
import { captureOfflineAccess, type Fence } from "./fence";
import type { Lookups } from "./lookups";
import { family, policyFor } from "./policy";

const IDLE_PATIENCE_MS = 5000;
const READ_LIMIT_MS = 5000;

export function createRewarming(fence: Fence, lookups: Lookups, whenReadSaved: (url: string) => Promise<boolean>) {
  let warmedScope = "";
  let isRunning = false;

  // Never rejects, so one failed read does not stop the rest. The abort ends a request that
  // outlasted its five seconds.
  async function readAgain(url: string): Promise<void> {
    const controller = new AbortController();
    const read = fetch(url, { cache: "no-store", priority: "low", signal: controller.signal });
    await waitAtMost(
      read.then(() => whenReadSaved(url)),
      READ_LIMIT_MS,
    ).catch(() => {});
    controller.abort();
  }

  async function refreshPreviouslyViewedReads(): Promise<void> {
    const guard = fence.capture();
    const [isAccessOn, isSameScreen] = [captureOfflineAccess(), fence.captureScreen()];
    // Asked again before each read: a change of screen or a lost connection ends the round.
    const isCurrent = () =>
      isAccessOn() && guard?.valid() && isSameScreen() && navigator.onLine && !fence.state()?.offlineStartup;
    if (!guard || isRunning || !isCurrent() || guard.owner.scope === warmedScope) return;
    isRunning = true;
    for (const { path, savedAt } of await lookups.savedEntries()) {
      if (!isCurrent()) break;
      // With a sign-in at 1000, a copy saved at 900 is read again and one saved at 1000 is not.
      const isFresh = savedAt >= (fence.state()?.authenticatedProfileAt ?? 0);
      if (!isFresh && !["hiringV2", "chat", "academy"].includes(family(policyFor(path)?.path))) await readAgain(path);
    }
    // An interrupted round leaves the scope unmarked, so a later call can resume; copies renewed
    // meanwhile count as fresh and are skipped.
    if (isCurrent()) warmedScope = guard.owner.scope;
    isRunning = false;
  }

  return {
    // Where the browser has no requestIdleCallback, nothing is read again.
    whenIdle: () => void globalThis.requestIdleCallback?.(refreshPreviouslyViewedReads, { timeout: IDLE_PATIENCE_MS }),
    reset() {
      warmedScope = "";
    },
  };
}
