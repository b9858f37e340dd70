// The controller. Importing a part only publishes its global functions; whatever starts something is called
// below, in the one order that the start-up relies on.
import "./door/route-modules";
import "../shell/business-date";
import "../shell/city-shell";
import "../shell/directory";
import "../shell/events/start";
import "../shell/helpers";
import "../shell/on-screen";
import "../shell/layout-editor";
import "../shell/onboarding-tour/start";
import "../shell/render";
import "../shell/salary-previews";
import "../shell/shell-clock";
import "../shell/sidebar/sidebar-user";
import { startAppearance } from "../shell/appearance-preferences/start";
import { startCommandPalette } from "../shell/command-palette/start";
import { startKit } from "../shell/kit/start";
import { createLiveRefresh } from "../shell/live/start";
import { openCredentialChannel } from "../shell/network/credential-channel";
import { createSessionGuard } from "../shell/network/session-guard";
import { forgetOnSignOut } from "../shell/network/sign-out";
import { startRouting } from "../shell/routing/start";
import { startScreenAccess } from "../shell/screen-access/start";
import { state } from "../shell/state";
import { openDoor } from "./door";
import { startUp } from "./startup";
import { startPwa } from "./startup/pwa";

function startController(): void {
  document.documentElement.toggleAttribute("data-scripts-ran", true);
  openDoor();
  globalThis.fetch = createSessionGuard({
    state,
    lowerFetch: fetch,
    leaveForLogin: () => location.replace("/login"),
    otherTabs: openCredentialChannel(),
  });
  forgetOnSignOut(state);
  createLiveRefresh();
  startRouting();
  startAppearance();
  document.addEventListener("DOMContentLoaded", () => startUp(), { once: true });
  startScreenAccess();
  startPwa();
  startCommandPalette();
  startKit();
}

try {
  startController();
} catch (error) {
  console.error("[startup] failed", error);
  TarkelBootGuard?.fail();
}
