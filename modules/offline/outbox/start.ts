import { warnOnFailure } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { ACCOUNT_CHANGING, isAccountChanging } from "../../../lib/net/account-change";
import { latePage } from "../../../lib/net/late-page";
import { FLUSH_OUTBOX } from "../../../lib/net/shell-cache";
import { asRecord, errorMessage } from "../../../lib/parse";
import { startInstallOffers } from "../install/offers";
import { hearOtherTabs } from "./events";
import { pauseAccess } from "./fence";
import { distrustIdentity, rememberActor } from "./identity-record";
import { flushQueue, sweepSpentRows } from "./sending";
import { cancelRetryTimer, host, OFFLINE, refreshChip } from "./state";
import { inspectStorage } from "./storage-status";

const loadWarmUp = () => import("../shell/warm-up");

function resumeSending(): void {
  refreshChip();
  void flushQueue();
  // Where the app has started, the chat runs and sends its own.
  if (OFFLINE.hiringOfflineIdentity && navigator.onLine) globals.resumeChatQueue?.().catch(() => undefined);
}

function sendWheneverPossible(): void {
  addEventListener("online", resumeSending);
  addEventListener("offline", () => refreshChip());
  // Without background sync the network may come back unnoticed while the page is hidden.
  document.addEventListener("visibilitychange", () => (document.hidden ? cancelRetryTimer() : resumeSending()));
  if (globalThis.TarkelNativeShell?.bundled) return;
  navigator.serviceWorker?.addEventListener("message", ({ data }) => {
    if (asRecord(data).type === FLUSH_OUTBOX) void flushQueue();
  });
}

function pauseWithTheAccount(): void {
  addEventListener(ACCOUNT_CHANGING, distrustIdentity);
  addEventListener("storage", ({ key }) => key === ACCOUNT_CHANGING && distrustIdentity());
  addEventListener("pagehide", pauseAccess);
  // Anybody may have signed in while the page lay in the browser's cache, and a pause is for good.
  addEventListener("pageshow", ({ persisted }) => persisted && OFFLINE.paused && location.reload());
}

/** Starts the offline layer, once per page, when it is known who is acting. */
export function startOutbox(): void {
  if (OFFLINE.initialized) return;
  OFFLINE.initialized = true;
  // While the page was starting. What the device knows of its person is the next one's by now, and stays.
  if (isAccountChanging()) pauseAccess();
  void inspectStorage();
  startInstallOffers();
  rememberActor().catch((error) => OFFLINE.paused || host().showToast(errorMessage(error), "error"));
  void latePage.then(() => {
    warnOnFailure("[offline] the other screens are not fetched", async () => (await loadWarmUp()).startWarmUp());
    warnOnFailure("[offline] spent rows were not swept", sweepSpentRows);
  });
  hearOtherTabs();
  sendWheneverPossible();
  pauseWithTheAccount();
  resumeSending();
}
