// The controller. Importing a part only publishes its global functions; whatever starts something is called
// below, in the one order that the start-up relies on.
import { state } from "./state";
import "./helpers";
import "./render";
import "./sidebar-user";
import { openDoor } from "./door";
import { openCredentialChannel } from "./network/credential-channel";
import { createSessionGuard } from "./network/session-guard";
import { forgetOnSignOut } from "./network/sign-out";

// Routing, live refresh and events
import "./events";
import { createLiveRefresh } from "./live";
import { startRouting } from "./routing";

// Interface kit
import { startKitRuntimes } from "./kit";

// What several screens share of the business day
import "./business-date";
import "./salary-previews";
import "./save-badge";
import { startDirectory } from "./directory";

function core(...names: string[]): void {
  if (!TarkelCoreBridgesRuntime) throw new Error("The core bridge runtime did not load");
  for (const name of names) TarkelCoreBridgesRuntime.start(name);
}

function screens(...names: string[]): void {
  if (!TarkelNonFinancialScreensRuntime) throw new Error("The non-financial screens runtime did not load");
  for (const name of names) TarkelNonFinancialScreensRuntime.start(name);
}

function startController(): void {
  document.documentElement.toggleAttribute("data-scripts-ran", true);
  openDoor();
  startDirectory();
  globalThis.fetch = createSessionGuard({
    state,
    lowerFetch: fetch,
    leaveForLogin: () => location.replace("/login"),
    otherTabs: openCredentialChannel(),
  });
  forgetOnSignOut(state);
  createLiveRefresh();
  startRouting();
  core("city-shell", "appearance", "shell-clock");
  core("layout-editor", "dom-startup");
  screens("employee-access-profile");
  core("pwa", "safety-and-tour");
  screens("staff-operations");
  core("command-palette");
  startKitRuntimes();
}

try {
  startController();
} catch (error) {
  console.error("[startup] failed", error);
  TarkelBootGuard?.fail();
}
