// The cities by their takings; before any has some, the best of the day before.
import type { CityStatus, HomeDashboardCity } from "../../../contracts/home";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { meterHtml } from "../../../lib/screen/look/figures";
import type { Tone } from "../../../lib/screen/look/tone";
import { type BoardView, byCurrency, placeHtml, sectionHtml, waitingHtml } from "./view";

/**
 * Keeps a visible sliver for a city far behind the leader: 1 000 against 200 000 is 0.5%, which
 * rounds to 1 and is raised to 2.
 */
const LEAST_BAR_PERCENT = 2;
const YESTERDAY_PLACES = 3;
const BAR_TONES: Record<CityStatus, Tone> = { ontrack: "good", behind: "info", atrisk: "copper" };

/** One ranking per currency, of the cities that have takings. */
export function racesOf(cities: readonly HomeDashboardCity[]): HomeDashboardCity[][] {
  // The filter makes new arrays, so sorting in place leaves the reply's own order alone. Empty
  // rankings are dropped, which lets bodyHtml take the length of the result as "some city has
  // takings".
  return byCurrency(cities)
    .map((race) => race.filter(({ revenue }) => revenue > 0).sort((a, b) => b.revenue - a.revenue))
    .filter((race) => race.length > 0);
}

function rowsHtml({ money }: BoardView, race: readonly HomeDashboardCity[], isYesterday = false): Html[] {
  // The race comes sorted, so its first row is the full bar and the rest are shares of it: 50 000
  // behind 80 000 gives 63.
  const best = race[0]?.revenue ?? 1;
  return race.map(({ city, title, revenue, currencyCode, percentToPlan, status }, index) => {
    const value = Math.max(LEAST_BAR_PERCENT, Math.round((revenue / best) * 100));
    return html`<button class="homeb-row homeb-race-row" type="button" data-record data-key="${city}" data-homeb-city="${city}">
      ${placeHtml(index + 1)}
      <span class="homeb-race-name"><b>${title}</b>${!isYesterday && percentToPlan !== 0 && html`<span class="note">${percentToPlan}% плана</span>`}</span>
      <b class="amount">${money(revenue, currencyCode)}</b>
      ${meterHtml({ value, of: 100, tone: isYesterday ? "info" : BAR_TONES[status ?? "ontrack"] })}
    </button>`;
  });
}

function bodyHtml(view: BoardView): Html | undefined {
  const { dashboard, yesterday, loading } = view;
  // With neither data nor a read under way the result is undefined, and raceHtml then draws no
  // section, not even its title.
  if (!dashboard) return loading.dashboard ? waitingHtml("Загружаю города…") : undefined;
  const races = racesOf(dashboard.cities);
  if (races.length) return html`${races.map((race) => rowsHtml(view, race))}`;
  // Yesterday is shown for the first currency's ranking alone. When that day is not loaded or had
  // no takings, best is undefined and the line above stands by itself.
  const best = racesOf(yesterday?.cities ?? [])[0]?.slice(0, YESTERDAY_PLACES);
  return html`<p class="homeb-line">Сбор дня ещё не пошёл</p>${
    best &&
    html`<p class="homeb-section">${icon("history")}Вчера: топ-3</p><div class="homeb-dimmed">${rowsHtml(view, best, true)}</div>`
  }`;
}

export function raceHtml(view: BoardView): Html | undefined {
  const body = bodyHtml(view);
  const title = view.dayKind === "other" ? "Гонка городов за день" : "Гонка городов сегодня";
  return body && sectionHtml(html`${icon("flag")}${title}`, body);
}
