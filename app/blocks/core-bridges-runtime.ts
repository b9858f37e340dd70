import { publish } from "../../lib/publish";
import { startAppearance } from "./core/appearance";
import { startCityShell } from "./core/city-shell";
import { startCommandPalette } from "./core/command-palette";
import { startDomStartup } from "./core/dom-startup";
import { startLayoutEditor } from "./core/layout-editor";
import { startPwa } from "./core/pwa";
import { startSafetyAndTour } from "./core/safety-and-tour";
import { startShellClock } from "./core/shell-clock";
import { createRegistry } from "./registry";

const STARTERS = {
  "city-shell": startCityShell,
  appearance: startAppearance,
  "shell-clock": startShellClock,
  "layout-editor": startLayoutEditor,
  "dom-startup": startDomStartup,
  pwa: startPwa,
  "safety-and-tour": startSafetyAndTour,
  "command-palette": startCommandPalette,
};

export const coreBridgesRuntime = publish("TarkelCoreBridgesRuntime", {
  ...createRegistry(STARTERS, "Unknown core bridge runtime block: "),
  dependencyManifest: Object.freeze({
    runtime: "core-bridges-runtime",
    requiresBefore: ["bridge-runtime", "nonfinancial-screens-runtime"],
    startsFrom: "app",
    blocks: Object.keys(STARTERS),
  }),
});

declare global {
  var TarkelCoreBridgesRuntime: typeof coreBridgesRuntime | undefined;
}
