// The weather on other screens: the workday's line, Home's hero and the shift board's strip. Nothing waits for it.
import { defineEntry } from "../../lib/define-entry";
import type { HeldReports } from "./held-reports";
import { heroHtml, shiftStripHtml } from "./hero";
import { createSurfaces } from "./surfaces";
import { createWorkdayLine } from "./workday-line";

export default defineEntry({
  offersQuietly: ["mountWorkdayWeather", "mountWeatherHero", "mountWeatherStrip"],
  ifLoaded: ["refreshWeather"],
  mount(host) {
    // One map for the line and the surfaces, so both work from the same held reports. It lives as
    // long as this mount.
    const reports: HeldReports = new Map();
    const line = createWorkdayLine(host, reports);
    const surfaces = createSurfaces(host, reports);
    const { signal } = host;

    function catchUp(): void {
      // The visibility event also comes when the page is being hidden, and then there is nobody to
      // refresh for.
      if (document.hidden) return;
      line.refresh();
      void surfaces.refresh();
    }
    addEventListener("focus", catchUp, { signal });
    document.addEventListener("visibilitychange", catchUp, { signal });
    // Forced, so a held report of the new city is passed over and a new one requested.
    addEventListener("tarkel:city-changed", () => void surfaces.refresh(true), { signal });

    return {
      mountWorkdayWeather: line.mount,
      // The hero and the strip differ in their view alone; mounting and refreshing are shared.
      mountWeatherHero: (element, visit) => surfaces.mount(element, heroHtml, visit),
      mountWeatherStrip: (element, visit) => surfaces.mount(element, shiftStripHtml, visit),
      refreshWeather: surfaces.refresh,
    };
  },
});
