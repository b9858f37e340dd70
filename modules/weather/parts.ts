// What the three surfaces share.
import type { Html } from "../../contracts/html";
import type { WeatherReport } from "../../contracts/weather";
import { type HtmlValue, html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { classes } from "../../lib/dom/marks";
import { cityNow, minuteClock } from "../../lib/domain/weather/clock";
import { condition } from "../../lib/domain/weather/condition";

export function markSurface(element: HTMLElement, { isBusy, isStale }: { isBusy: boolean; isStale: boolean }): void {
  // Writing an attribute counts as a change to the page even when the value is the same, so it is
  // written only when it differs.
  if (element.getAttribute("aria-busy") !== String(isBusy)) element.setAttribute("aria-busy", String(isBusy));
  element.classList.toggle("is-stale", isStale);
}

export function joined(...parts: string[]): string {
  // Empty parts vanish together with their separator: "a", "" and "b" give "a · b". If all are
  // empty the result is "", which callers use to leave a whole row out.
  return parts.filter(Boolean).join(" · ");
}

export function skyHtml(symbol: string): Html {
  const { icon: name, label } = condition(symbol);
  return html`<span class="weather-sky" data-sky="${name}" role="img" aria-label="${label}">${icon(name)}</span>`;
}

export function updateHtml({ stale, fetchedAt, city }: WeatherReport): Html {
  // The time of fetching is told on the city's clock, not on that of the viewer's device.
  const { minute } = cityNow(city.timezone, "", new Date(fetchedAt));
  const clock = minute === null ? "" : minuteClock(minute);
  const [bare, timed] = stale
    ? ["Сохранённый прогноз", `Сохранённый прогноз на ${clock}`]
    : ["Актуально", `Актуально на ${clock}`];
  // When no minute can be told, the timed wording would end in nothing, so the bare one is used
  // and the city is left out with it.
  const text = clock ? joined(timed, city.title || "город") : bare;
  return html`<span class="${classes("weather-update", stale && "is-stale")}">${icon(stale ? "history" : "refresh-cw")}<span>${text}</span></span>`;
}

/** The address comes from outside, so only a secure one becomes a link. */
export function sourceHtml({ source, attribution }: WeatherReport, label: HtmlValue, tooltip: string): Html {
  // The report's own source goes first, the attribution's address second.
  const address = source || attribution.url;
  // The scheme is matched at the very start and in either case. Anything else, an empty or
  // relative address included, becomes plain text with the same tooltip.
  if (!/^https:\/\//i.test(address)) return html`<span title="${tooltip}">${label}</span>`;
  return html`<a href="${address}" target="_blank" rel="noopener noreferrer" title="${tooltip}">${label}</a>`;
}
