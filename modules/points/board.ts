// The league of the city's points: filters and cards.
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { classes } from "../../lib/dom/marks";
import { tidyDecimal } from "../../lib/domain/analysis";
import { formatNumber } from "../../lib/domain/money";
import { segmentsHtml } from "../../lib/screen/look/controls";
import { meterHtml } from "../../lib/screen/look/figures";
import { emptyHtml, panelGridHtml } from "../../lib/screen/look/panels";
import { recordCardHtml } from "../../lib/screen/look/person";
import { placeHtml } from "../../lib/screen/look/podium";
import type { Tone } from "../../lib/screen/look/tone";
import { money } from "../../lib/screen/rail-figures";
import { type Choice, hasStrength, type League, type Point, pointsShown, SORTS, type Strength } from "./league";
import { rateText } from "./words";

/**
 * The order here is the order of the segments on the screen.
 */
const FILTERS: readonly (readonly [Choice["strength"], string])[] = [
  ["all", "Все"],
  ["strong", "Сильные"],
  ["mid", "Средние"],
  ["weak", "Слабые"],
];

const STRENGTH_TONES: Readonly<Record<Strength, Tone>> = { strong: "good", mid: "info", weak: "copper" };

/**
 * The counts are taken over the whole league, untouched by the search. In a league of two strong,
 * two mid, one weak and one unrated point they read 6, 2, 2 and 1: the unrated one is counted
 * under "all" alone.
 */
function filtersHtml({ points }: League, { search, strength, sort }: Choice): Html {
  const choices = FILTERS.map(([value, label]) => ({
    value,
    label,
    count: points.filter((point) => hasStrength(point, value)).length,
  }));
  // The toolbar may fold only while nothing differs from the defaults, so that a filter at work
  // stays in sight. "eff" here has to stay equal to the default sort of the screen's choice.
  const isChosen = search !== "" || strength !== "all" || sort !== "eff";
  return html`<div class="${classes("toolbar points-filters", !isChosen && "folds")}">
    ${segmentsHtml({ label: "Сила точек", mark: "data-pb-filter", chosen: strength, choices })}
    <select class="input" aria-label="Сортировка точек" data-pb-sort>${SORTS.map(
      ([key, label]) => html`<option value="${key}" ${key === sort && "selected"}>${label}</option>`,
    )}</select>
    <input class="input" type="search" placeholder="Поиск точки…" aria-label="Поиск точки" autocomplete="off" value="${search}" data-pb-search>
  </div>`;
}

/** What the map knows of a point. */
interface Geography {
  /**
   * False when the card gets no control at all.
   */
  controlHtml(point: Point): Html | false;
  /**
   * Decides whether the card carries the marks that lead to the map.
   */
  isMapped(point: Point): boolean;
}

/**
 * The meter measures the point against the league's best rate: 200 an hour beside a best of 400
 * fills half of it. A missing rate draws as 0 in a muted tone, while its figure still goes through
 * `rateText` as null. An empty name shows as a dash, but the key keeps the raw name.
 */
function cardHtml(point: Point, league: League, geography: Geography): Html {
  const { name, rank, perHour, strength, takings, exits, perExit, averageTime } = point;
  return recordCardHtml({
    key: name,
    name: name || "—",
    head: html`<header class="points-card-head">${placeHtml(rank)}<b title="${name}">${typed(name || "—")}</b>${geography.controlHtml(point)}</header>`,
    figure: rateText(perHour),
    body: meterHtml({ value: perHour ?? 0, of: league.bestRate, tone: strength ? STRENGTH_TONES[strength] : "muted" }),
    facts: [
      ["Сбор", money(takings)],
      ["Выходы", formatNumber(tidyDecimal(exits))],
      ["За выход", perExit === null ? "—" : money(perExit)],
      ["Ср. время", averageTime || "—"],
    ],
    marks: geography.isMapped(point) ? { "data-pb-goto": name, tabindex: "0", title: "Показать на карте" } : undefined,
  });
}

/**
 * The two empty states are told apart by the league itself, not by what is shown: this one means
 * that the filters hid every point, the next that there are no points yet.
 */
const NOT_FOUND = emptyHtml({ icon: "search-x", title: "Ничего не найдено" });
const NO_POINTS = emptyHtml({
  icon: "map-pin",
  title: "На точках ещё не работали",
  text: "Укажи точку в выходе «Рабочего дня», и она появится здесь.",
});

/**
 * `pointsShown` narrows and sorts, yet the filters get the full league, so their counts hold still
 * while someone searches. The toolbar is drawn in the empty states too, otherwise a search without
 * a match could not be undone.
 */
export function boardHtml(league: League, choice: Choice, geography: Geography): Html {
  const shown = pointsShown(league, choice);
  const cards = shown.map((point) => cardHtml(point, league, geography));
  return html`${filtersHtml(league, choice)}${
    cards.length > 0
      ? panelGridHtml(cards, 280)
      : html`<div class="panel">${league.points.length > 0 ? NOT_FOUND : NO_POINTS}</div>`
  }`;
}
