import { cityClock, publishTopbarHeight } from "../../../lib/clock";
import { globals } from "../../../lib/globals";
import { paintText } from "../../../lib/paint";
import { forward } from "../bridge";
import { exposeFacades, linkModule } from "../link";

export function startShellClock(): void {
  const clock = linkModule({
    name: "TarkelShellClock",
    file: "shell-clock",
    load: "start",
    ordered: false,
    bridge: forward("getState", "getElements", "currentCity"),
  });
  exposeFacades(
    "shell-clock",
    clock.answers({
      syncTopbarHeight: publishTopbarHeight,
      updateClock() {
        paintText(globals.elements.cityTime, cityClock(globals.currentCityTz()).time);
        void clock.load();
      },
    }),
  );
}
