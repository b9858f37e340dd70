// The controller. Importing a part only publishes its global functions; whatever starts something is called
// below, in the one order that the start-up relies on.
import { startAppearance } from "./blocks/core/appearance";
import { startCityShell } from "./blocks/core/city-shell";
import { startCommandPalette } from "./blocks/core/command-palette";
import { startDomStartup } from "./blocks/core/dom-startup";
import { startLayoutEditor } from "./blocks/core/layout-editor";
import { startPwa } from "./blocks/core/pwa";
import { startSafetyAndTour } from "./blocks/core/safety-and-tour";
import { startShellClock } from "./blocks/core/shell-clock";
import { startEmployeeAccessProfile } from "./blocks/screens/employee-access-profile";
import { startStaffOperations } from "./blocks/screens/staff-operations";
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
import { startDirectory } from "./directory";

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
  startCityShell();
  startAppearance();
  startShellClock();
  startLayoutEditor();
  startDomStartup();
  startEmployeeAccessProfile();
  startPwa();
  startSafetyAndTour();
  startStaffOperations();
  startCommandPalette();
  startKitRuntimes();
}

try {
  startController();
} catch (error) {
  console.error("[startup] failed", error);
  TarkelBootGuard?.fail();
}
