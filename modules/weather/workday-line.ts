// The workday's line. It looks again every minute, and asks the server only when what it holds is no longer good.
import type { Host } from "../../contracts/host";
import type { WeatherReport, WorkdayWeatherOptions } from "../../contracts/weather";
import { closest } from "../../lib/dom/dom";
import { patch } from "../../lib/dom/patch";
import { MINUTE_MS } from "../../lib/durations";
import { requestWeather } from "../../lib/net/weather";
import { type HeldReports, isFresh, isOfToday } from "./held-reports";
import { markSurface } from "./parts";
import { workdayWeatherHtml } from "./workday-view";

interface Line {
  element: HTMLElement;
  options: WorkdayWeatherOptions;
}

function paintWorkday({ element, options }: Line, report: WeatherReport | null, loading = false): void {
  patch(element, workdayWeatherHtml(report, options, loading));
  markSurface(element, { isBusy: loading, isStale: report?.stale === true });
}

/** The details lie over the day's figures, so anything else that the person does puts them away. */
function foldDetailsWhenLeft(element: HTMLElement, signal: AbortSignal): void {
  // With nothing open the query gives null and the call does nothing, so the listeners need not
  // know the state.
  const fold = () => element.querySelector("details[open]")?.removeAttribute("open");
  // The event's path is fixed when it is dispatched, so a press inside still counts as inside even
  // if a repaint has meanwhile removed the pressed node.
  const foldFromOutside = (event: Event) => event.composedPath().includes(element) || fold();
  document.addEventListener("pointerdown", foldFromOutside, { signal });
  document.addEventListener("focusin", foldFromOutside, { signal });
  element.addEventListener("keydown", ({ key }) => key === "Escape" && fold(), { signal });
}

/**
 * Remembers the last mounted line, the city it shows and the number of the newest call. Mounting,
 * the minute timer and the refresh button all go through `show`, so these three stay in step.
 */
export function createWorkdayLine(host: Host, reports: HeldReports) {
  const { signal } = host;
  let kept: Line | undefined;
  let shownCity = "";
  let newestCall = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  signal.addEventListener("abort", () => clearTimeout(timer));

  async function show(line: Line, force: boolean): Promise<void> {
    const { element, options } = line;
    const { city } = options;
    // Taken before the hidden check, so hiding the line also outdates a request that is still
    // running.
    const own = ++newestCall;
    element.hidden = options.hidden || !city;
    if (element.hidden) return;
    // The timer is created only when none is pending, so repeated mounts do not add up. It is
    // cleared before `refresh`, which lets `show` start the next minute.
    timer ??= setTimeout(() => {
      timer = undefined;
      refresh();
    }, MINUTE_MS);

    // For a new city the old figures give way to the loading text. For the same city they stay in
    // place until the answer comes.
    const isOtherCity = shownCity !== city;
    shownCity = city;
    const held = reports.get(city);
    if (!force && held?.report.available && isFresh(held) && isOfToday(held)) return paintWorkday(line, held.report);
    if (isOtherCity) paintWorkday(line, null, true);
    element.setAttribute("aria-busy", "true");

    const report = await requestWeather(host.transport, city);
    // A newer call owns the element now. This answer is dropped before it can be painted or
    // stored.
    if (own !== newestCall) return;
    // A missing report gives undefined here and ends in the same absence text as a foreign one.
    // Neither is stored, so the next look asks again unless an earlier report is still good.
    if (report?.city.code.toLowerCase() !== city) return paintWorkday(line, null);
    reports.set(city, { report, at: Date.now() });
    paintWorkday(line, report);
  }

  /** Out of sight the minutes stop; the workday's next visit or the page's return starts them again. */
  function refresh(force = false): void {
    if (kept && !document.hidden && !kept.element.closest("[hidden]")) void show(kept, force);
  }

  function mount(element: HTMLElement, options: WorkdayWeatherOptions): Promise<void> {
    // The listeners are added when the element differs from the last one mounted. Mounting the
    // same element again only replaces its options.
    if (element !== kept?.element) {
      element.addEventListener("click", (event) => closest(event, "[data-weather-refresh]") && refresh(true), {
        signal,
      });
      foldDetailsWhenLeft(element, signal);
    }
    kept = {
      element,
      options: { ...options, city: options.city.trim().toLowerCase(), title: options.title || "Город" },
    };
    return show(kept, false);
  }

  return { mount, refresh };
}
