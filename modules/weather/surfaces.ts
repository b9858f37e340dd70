// The hero and the strip: both show one report, that of the current city.
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import type { WeatherReport } from "../../contracts/weather";
import { patch } from "../../lib/dom/patch";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { requestWeather } from "../../lib/net/weather";
import { type HeldReports, isFresh } from "./held-reports";
import { markSurface } from "./parts";

type View = (report: WeatherReport) => Html;

export function createSurfaces(host: Host, reports: HeldReports) {
  // Keyed by element, so mounting into the same one again replaces its view and visit and does not
  // draw it twice.
  const mounted = new Map<HTMLElement, { view: View; visit: AbortSignal }>();
  // Number of the latest request; an answer that carries an older number is dropped.
  let newestRefresh = 0;

  const currentCity = () => host.city.code().trim().toLowerCase();

  function render(report: WeatherReport): void {
    for (const [element, { view }] of mounted) {
      patch(element, view(report));
      markSurface(element, { isBusy: false, isStale: report.stale });
      // Lifted after the patch, so a surface that starts hidden appears with its content already
      // in place.
      element.hidden = false;
    }
  }

  async function refresh(force = false): Promise<boolean> {
    // Surfaces of finished visits are dropped here, at the next refresh, as nothing listens for
    // the abort itself.
    for (const [element, { visit }] of mounted) if (visit.aborted) mounted.delete(element);
    const { profile } = host.state;
    const city = currentCity();
    if (!mounted.size || !city || !profile?.role || isHiringOnly(profile)) return false;

    const held = reports.get(city);
    // A fresh report is drawn without a request, which is how a second surface mounted soon after
    // gets its content.
    if (!force && held && isFresh(held)) {
      render(held.report);
      return true;
    }
    const own = ++newestRefresh;
    for (const element of mounted.keys()) element.setAttribute("aria-busy", "true");
    const report = await requestWeather(host.transport, city);
    // City and number are checked again after the wait: the city may have been switched, or a
    // newer refresh may have begun, and a late answer must not be drawn over it.
    if (!report || own !== newestRefresh || city !== currentCity()) return false;
    reports.set(city, { report, at: Date.now() });
    render(report);
    // A report that says it is unavailable is still held and drawn, but the caller hears false.
    return report.available;
  }

  async function mount(element: HTMLElement, view: View, visit: AbortSignal): Promise<void> {
    if (visit.aborted) return;
    element.classList.add("weather-surface");
    element.setAttribute("aria-live", "polite");
    mounted.set(element, { view, visit });
    await refresh();
  }

  return { mount, refresh };
}
