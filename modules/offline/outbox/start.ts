import { warnOnFailure } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { ACCOUNT_CHANGING, isAccountChanging } from "../../../lib/net/account-change";
import { latePage } from "../../../lib/net/late-page";
import { FLUSH_OUTBOX } from "../../../lib/net/shell-cache";
import { asRecord, errorMessage } from "../../../lib/parse";
import { pwaInitInstall } from "../install/offers";
import { hearOtherTabs } from "./events";
import { pwaPause } from "./fence";
import { pwaDistrustIdentity, pwaHiringRememberIdentity } from "./identity-record";
import { pwaFlushQueue, sweepSpentRows } from "./sending";
import { cancelRetryTimer, host, PWA, pwaRefreshChip } from "./state";
import { pwaStorageInspect } from "./storage-status";

const loadWarmUp = () => import("../shell/warm-up");

function resumeSending(): void {
  pwaRefreshChip();
  void pwaFlushQueue();
  // Where the app has started, the chat runs and sends its own.
  if (PWA.hiringOfflineIdentity && navigator.onLine) globals.pwaChatResumeQueue?.().catch(() => undefined);
}

function sendWheneverPossible(): void {
  addEventListener("online", resumeSending);
  addEventListener("offline", () => pwaRefreshChip());
  // Without background sync the network may come back unnoticed while the page is hidden.
  document.addEventListener("visibilitychange", () => (document.hidden ? cancelRetryTimer() : resumeSending()));
  if (globalThis.TarkelNativeShell?.bundled) return;
  navigator.serviceWorker?.addEventListener("message", ({ data }) => {
    if (asRecord(data).type === FLUSH_OUTBOX) void pwaFlushQueue();
  });
}

function pauseWithTheAccount(): void {
  addEventListener(ACCOUNT_CHANGING, pwaDistrustIdentity);
  addEventListener("storage", ({ key }) => key === ACCOUNT_CHANGING && pwaDistrustIdentity());
  addEventListener("pagehide", pwaPause);
  // Anybody may have signed in while the page lay in the browser's cache, and a pause is for good.
  addEventListener("pageshow", ({ persisted }) => persisted && PWA.paused && location.reload());
}

/** Starts the offline layer, once per page, when it is known who is acting. */
export function pwaInit(): void {
  if (PWA.initialized) return;
  PWA.initialized = true;
  // While the page was starting. What the device knows of its person is the next one's by now, and stays.
  if (isAccountChanging()) pwaPause();
  void pwaStorageInspect();
  pwaInitInstall();
  pwaHiringRememberIdentity().catch((error) => PWA.paused || host().showToast(errorMessage(error), "error"));
  void latePage.then(() => {
    warnOnFailure("[offline] the other screens are not fetched", async () => (await loadWarmUp()).startWarmUp());
    warnOnFailure("[offline] spent rows were not swept", sweepSpentRows);
  });
  hearOtherTabs();
  sendWheneverPossible();
  pauseWithTheAccount();
  resumeSending();
}
