// The controller. Importing a part only publishes its global functions; whatever starts something is called
// below, in the one order that the start-up relies on.
import "../shell/business-date";
import "../shell/city-shell";
import "../shell/directory";
import "../shell/events/hiring-sync";
import "../shell/helpers";
import "../shell/layout-editor";
import "../shell/onboarding-tour/start";
import "../shell/render";
import "../shell/routing/day-plan-bridge";
import "../shell/routing/shipment-reads";
import "../shell/salary-previews";
import "../shell/shell-clock";
import "../shell/sidebar/sidebar-user";
import { startAppearance } from "../shell/appearance-preferences/start";
import { startCommandPalette } from "../shell/command-palette/start";
import { startKit } from "../shell/kit/start";
import { openCredentialChannel } from "../shell/network/credential-channel";
import { createSessionGuard } from "../shell/network/session-guard";
import { forgetOnSignOut } from "../shell/network/sign-out";
import { openScreensFrom } from "../shell/routing/router";
import { watchTopbarTitle } from "../shell/routing/topbar-title";
import { startScreenAccess } from "../shell/screen-access/start";
import { door, openDoor } from "./door";
import { ensureRouteModules } from "./door/route-modules";
import { startUp } from "./startup";
import { bindOutbox } from "./startup/pwa";

function startController(): void {
  document.documentElement.toggleAttribute("data-scripts-ran", true);
  openDoor();
  globalThis.fetch = createSessionGuard(fetch, openCredentialChannel());
  forgetOnSignOut();
  openScreensFrom({ ensure: ensureRouteModules, screenOf: door.screenOf });
  watchTopbarTitle();
  startAppearance();
  document.addEventListener("DOMContentLoaded", () => startUp(), { once: true });
  startScreenAccess();
  bindOutbox();
  startCommandPalette();
  startKit();
}

try {
  startController();
} catch (error) {
  console.error("[startup] failed", error);
  TarkelBootGuard?.fail();
}
