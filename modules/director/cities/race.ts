/** The cities in the order of their turnover, net or margin. */
import type { DirectorCityRow } from "../../../contracts/director";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { cityDot } from "../../../lib/domain/city";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { type RankedRow, rankedBarsHtml } from "../../../lib/screen/charts/ranked";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { percent } from "../../../lib/screen/rail-figures";
import { roubles } from "../format";

/**
 * Ranks the cities by a chosen measure and draws them as bars. A mode supplies the score that
 * orders the cities and sizes the bars, and the details written beside each name; raceHtml does
 * the rest and puts the mode switch and the overall total in the heading. Details may hold false
 * for a part that does not apply, which raceHtml drops before joining. The link marks are shared
 * with the matrix, so a city's name leads to the same place from both.
 */
interface RaceMode {
  value: "oborot" | "net" | "margin";
  label: string;
  title: string;
  scoreOf(city: DirectorCityRow): number;
  details(city: DirectorCityRow): (string | false)[];
}

/**
 * raceHtml compares the mode with this very object to choose the heading and the bar tone, so a
 * copy with equal fields would lose both.
 */
export const BY_TURNOVER: RaceMode = {
  value: "oborot",
  label: "Оборот",
  title: "Города по обороту",
  scoreOf: ({ oborot }) => oborot,
  details: ({ avgDay, addonSales }) => [
    avgDay > 0 && `${roubles(avgDay)}/дн`,
    addonSales !== 0 && `доп ${roubles(addonSales)}`,
  ],
};

/**
 * The value goes out with the switch and comes back on a click, where it is looked up in this
 * list; values must therefore be unique.
 */
export const RACE_MODES: readonly RaceMode[] = [
  BY_TURNOVER,
  {
    value: "net",
    label: "Прибыль",
    title: "Города по прибыли",
    scoreOf: ({ net }) => net,
    details: ({ net, oborot }) => [oborot > 0 && `маржа ${formatNumber(percent(net, oborot))}%`],
  },
  {
    value: "margin",
    label: "Маржа",
    title: "Города по марже",
    // Net of 300 on a turnover of 1200 scores 25. A turnover of zero or below scores 0, which
    // avoids dividing by zero.
    scoreOf: ({ net, oborot }) => (oborot > 0 ? (net / oborot) * 100 : 0),
    details: ({ net }) => [`чистая ${roubles(net)}`],
  },
];

export function cityLinkMarks({ city, title }: DirectorCityRow) {
  return { "data-dirb-race-city": city, title: `Открыть «${title || city}» в Сводных` };
}

/**
 * Margins cannot be added up, so net and turnover are summed first. Cities earning 50 on 100 and
 * 90 on 900 give 140 on 1000, or 14%, not the 30% that averaging their margins would give.
 */
function totalText(cities: readonly DirectorCityRow[], mode: RaceMode): string {
  if (mode.value !== "margin") return roubles(sumOf(cities, mode.scoreOf));
  const turnover = sumOf(cities, ({ oborot }) => oborot);
  const earned = sumOf(cities, ({ net }) => net);
  return turnover > 0 ? `${formatNumber(percent(earned, turnover))}% сети` : "";
}

export function raceHtml(networkCities: readonly DirectorCityRow[], mode: RaceMode): Html {
  // filter() returns a new array, so the sort leaves the caller's order alone.
  const cities = networkCities
    .filter(({ oborot }) => oborot !== 0)
    .sort((one, other) => mode.scoreOf(other) - mode.scoreOf(one));
  // A single city has nobody to be compared with, so no panel is drawn.
  if (cities.length < 2) return html``;
  const isMargin = mode.value === "margin";
  // Losses are left out of the base: scores of 300, 100 and -50 give 400, and the first city's
  // share is 300 of that. A positive score guarantees a base above zero. The margin mode does not
  // print shares and shows turnover in their place.
  const gains = sumOf(cities, (city) => Math.max(0, mode.scoreOf(city)));
  const rows = cities.map((city): RankedRow => {
    const score = mode.scoreOf(city);
    const share = score > 0 ? `${percent(score, gains)}% сети` : "убыток";
    const notes = [isMargin ? roubles(city.oborot) : share, ...mode.details(city)].filter(Boolean);
    return {
      label: html`${cityDot(city.city)}<b>${city.title || city.city}</b> <span class="note">${dotted(notes)}</span>`,
      // A loss is as long as a gain of its size.
      value: Math.abs(score),
      text: html`<span class="${score < 0 && "tone-bad"}">${isMargin ? `${formatNumber(Math.round(score))}%` : roubles(score)}</span>`,
      tone: score < 0 ? "bad" : undefined,
      press: { ...cityLinkMarks(city), "data-key": city.city },
    };
  });
  const choices = RACE_MODES.map(({ value, label }) => ({ value, label }));
  const modes = segmentsHtml({ label: "Сравнить города", mark: "data-dirb-race-mode", chosen: mode.value, choices });
  return panelHtml({
    title: mode === BY_TURNOVER ? html`${mode.title} <span class="note">с допродажами</span>` : mode.title,
    icon: "flag",
    note: html`${modes}<b class="dirb-race-total">${totalText(cities, mode)}</b>`,
    body: rankedBarsHtml({ rows, tone: mode === BY_TURNOVER ? "info" : "good", hasPlaces: true }),
    marks: { "aria-label": mode.title },
  });
}
