// When a person is asked to install the app. What they then see loads on first use.
import { WEEK_MS } from "../../../lib/durations";
import { globals } from "../../../lib/globals";
import { isIosDevice, isStandaloneApp } from "../../../lib/installed-app";
import { readStored, writeStored } from "../../../lib/storage";

export const INSTALL_DISMISS_KEY = "tarkel-operations:install-dismissed";
export const IOS_HINT_KEY = "tarkel-operations:ios-install-hint";

const SNOOZE_MS = WEEK_MS;

interface InstallOffer extends Event {
  prompt(): Promise<unknown>;
}

declare global {
  interface WindowEventMap {
    beforeinstallprompt: InstallOffer;
  }
}

let installPrompt: InstallOffer | undefined;

function isSnoozed(key: string): boolean {
  return Date.now() - Number(readStored(key)) < SNOOZE_MS;
}

export function snooze(key: string): void {
  writeStored(key, String(Date.now()));
}

/** An iOS browser never offers installation itself, so the steps are explained. */
export function showIosInstallHint(force = false): void {
  const isDue = isIosDevice() && !isStandaloneApp() && !isSnoozed(IOS_HINT_KEY) && navigator.onLine;
  if (force || isDue) void globals.showIosInstallSheet();
}

/** An offer serves once, whatever the person answers. */
export async function acceptInstallOffer(): Promise<void> {
  const offer = installPrompt;
  installPrompt = undefined;
  await offer?.prompt().catch(() => undefined);
}

// From the page's first moment: the browser makes its offer once, often before it is known who is acting.
addEventListener("beforeinstallprompt", (offer) => {
  offer.preventDefault();
  installPrompt = offer;
});

export function startInstallOffers(): void {
  function showOffer(): void {
    if (installPrompt && !isSnoozed(INSTALL_DISMISS_KEY)) void globals.showInstallBanner();
  }
  showOffer();
  addEventListener("beforeinstallprompt", showOffer);
  addEventListener("appinstalled", () => {
    installPrompt = undefined;
    globals.hideInstallBanner();
    globals.showToast("Приложение установлено");
  });
}
