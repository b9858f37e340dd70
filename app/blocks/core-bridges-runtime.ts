import { publish } from "../../lib/publish";
import { startAppearance } from "./core/appearance";
import { startBugReports } from "./core/bug-reports";
import { startCheckEditor } from "./core/check-editor";
import { startCityShell } from "./core/city-shell";
import { startCommandPalette } from "./core/command-palette";
import { startDirectorFinance } from "./core/director-finance";
import { startDocuments } from "./core/documents";
import { startDomStartup } from "./core/dom-startup";
import { startGamificationLive } from "./core/gamification-live";
import { startLayoutEditor } from "./core/layout-editor";
import { startPortalDayChecks } from "./core/portal-day-checks";
import { startPortalGalleriesStats } from "./core/portal-galleries-stats";
import { startPortalShell } from "./core/portal-shell";
import { startPosts } from "./core/posts";
import { startPresence } from "./core/presence";
import { startPwa } from "./core/pwa";
import { startQuickLinks } from "./core/quick-links";
import { startSafetyAndTour } from "./core/safety-and-tour";
import { startSettingsRuntime } from "./core/settings-runtime";
import { startShellClock } from "./core/shell-clock";
import { startWorkdayChecks } from "./core/workday-checks";
import { startWorkdayScreen } from "./core/workday-screen";
import { startWorkdayView } from "./core/workday-view";
import { createRegistry } from "./registry";

const STARTERS = {
  "city-shell": startCityShell,
  appearance: startAppearance,
  "shell-clock": startShellClock,
  "workday-checks": startWorkdayChecks,
  "check-editor": startCheckEditor,
  "director-finance": startDirectorFinance,
  "bug-reports": startBugReports,
  "layout-editor": startLayoutEditor,
  documents: startDocuments,
  "module-glue": () => {},
  "dom-startup": startDomStartup,
  "settings-runtime": startSettingsRuntime,
  "gamification-live": startGamificationLive,
  pwa: startPwa,
  presence: startPresence,
  "quick-links": startQuickLinks,
  "safety-and-tour": startSafetyAndTour,
  posts: startPosts,
  "command-palette": startCommandPalette,
  "portal-shell": startPortalShell,
  "workday-view": startWorkdayView,
  "workday-screen": startWorkdayScreen,
  "portal-day-checks": startPortalDayChecks,
  "portal-galleries-stats": startPortalGalleriesStats,
};

export const coreBridgesRuntime = publish("TarkelCoreBridgesRuntime", {
  ...createRegistry(STARTERS, "Unknown core bridge runtime block: "),
  dependencyManifest: Object.freeze({
    runtime: "core-bridges-runtime",
    requiresBefore: ["bridge-runtime", "settings-runtime", "staff-operations-runtime", "nonfinancial-screens-runtime"],
    startsFrom: "app",
    blocks: Object.keys(STARTERS),
  }),
});

declare global {
  var TarkelCoreBridgesRuntime: typeof coreBridgesRuntime | undefined;
}
