// The controller. Importing a part publishes what the areas call of it, and has it listen; whatever starts something is
// called below, in the one order that the start-up relies on.
import "../shell/appearance-preferences";
import "../shell/business-date";
import "../shell/city-shell";
import "../shell/directory";
import "../shell/events/hiring-sync";
import "../shell/helpers";
import "../shell/layout-editor";
import "../shell/routing/day-plan-bridge";
import "../shell/routing/shipment-reads";
import "../shell/salary-previews";
import { startKit } from "../shell/kit/start";
import { openCredentialChannel } from "../shell/network/credential-channel";
import { createSessionGuard } from "../shell/network/session-guard";
import { forgetOnSignOut } from "../shell/network/sign-out";
import { openScreensFrom } from "../shell/routing/router";
import { watchTopbarTitle } from "../shell/routing/topbar-title";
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
  document.addEventListener("DOMContentLoaded", () => startUp(), { once: true });
  bindOutbox();
  startKit();
}

try {
  startController();
} catch (error) {
  console.error("[startup] failed", error);
  TarkelBootGuard?.fail();
}
