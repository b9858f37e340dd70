import { forward } from "../../../lib/bridge";
import { cityClock, publishTopbarHeight } from "../../../lib/dom/clock";
import { paintText } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { exposeFacades, linkModule } from "../link";

export function startShellClock(): void {
  const clock = linkModule({
    name: "TarkelShellClock",
    file: "shell-clock",
    bridge: forward("getState", "getElements", "currentCity"),
  });
  exposeFacades(
    "shell-clock",
    clock.answers({
      syncTopbarHeight: publishTopbarHeight,
      updateClock() {
        paintText(globals.elements.cityTime, cityClock(globals.currentCityTz()).time);
      },
    }),
  );
}
