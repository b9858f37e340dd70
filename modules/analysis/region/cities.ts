/*
 * Draws one panel per city of the region, in a grid ordered by turnover within each currency.
 * Ranking comes first, because the number on a card is simply the city's position in the ranked
 * list. Without cities a single empty panel takes the place of the grid.
 */
import type { RegionAnalysis, RegionAnalysisCity } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { cityDot } from "../../../lib/domain/city";
import { planReached } from "../../../lib/domain/verdicts";
import { factsHtml, meterHtml } from "../../../lib/screen/look/figures";
import { emptyHtml, panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import { twoDigits } from "../../../lib/text";
import { checkWarningHtml } from "../checks/warning";
import { exitsText, moneyText } from "../days/words";
import { endsBelow } from "./money";
import { changeOrNoneHtml, hoursNumber, pointsText, traceHtml } from "./words";

/** Below it a city's plan is in danger. */
const AT_RISK_PERCENT = 80;

/**
 * The index runs on through all currencies, so the first city of the second currency does not
 * start again from 01.
 */
function cityHtml(city: RegionAnalysisCity, index: number): Html {
  const money = (amount: number | null) => moneyText(amount, city.currencyCode);
  const reached = planReached(city.revenue, city.monthGoal);
  // The share shown is of the takings so far, but the warning follows the forecast. With a goal of
  // 100, takings of 40 and a forecast of 95, the card says 40% without a warning tone.
  const isAtRisk = endsBelow(AT_RISK_PERCENT, city);
  const counts = [
    exitsText(city.exits),
    `${hoursNumber(city.hours)} ч`,
    `${city.people} чел.`,
    pointsText(city.points),
  ];
  const isFalling = city.trendPct !== null && city.trendPct < 0;
  return panelHtml({
    title: html`<span class="muted">${twoDigits(index + 1)}</span> ${cityDot(city.code)} ${typed(city.title || city.code)}`,
    note: changeOrNoneHtml(city.trendPct),
    body: html`<p class="note">${counts.join(" · ")}</p>
      ${traceHtml(city.daily, isFalling ? "bad" : "good")}
      ${factsHtml([
        ["Оборот", money(city.oborot)],
        ["Чистая", money(city.net), "good"],
        ["ЗП рег / регдир", `${money(city.regionalSalary)} / ${money(city.regionalDirectorSalary)}`, "violet"],
        ["Средний чек", money(city.avgCheck)],
        ["За выход", money(city.revPerExit)],
        ["Прогноз", money(city.forecastRevenue)],
        ["План", reached === null ? "не задан" : `${reached}%`, isAtRisk ? "warn" : undefined],
      ])}
      ${reached !== null && meterHtml({ value: city.revenue, of: city.monthGoal, tone: isAtRisk ? "warn" : "good" })}
      ${checkWarningHtml(city.checkConsistency, money)}`,
    marks: { "data-key": city.code },
  });
}

/** Sums of different currencies cannot be ranked, so each currency has its own order. */
function ranked({ cities, currencyBuckets }: RegionAnalysis["regional"]): RegionAnalysisCity[] {
  // The order of the buckets decides which currency comes first. A currency without a bucket gives
  // -1 and so sorts ahead of the others.
  const place = ({ currencyCode }: RegionAnalysisCity) =>
    currencyBuckets.findIndex((bucket) => bucket.currencyCode === currencyCode);
  // Turnover is compared only when the places are equal, the larger first. toSorted works on a
  // copy, so the region keeps its own order for the other panels.
  return cities.toSorted((one, other) => place(one) - place(other) || other.oborot - one.oborot);
}

export function citiesHtml(region: RegionAnalysis["regional"]): Html {
  const cities = ranked(region);
  if (cities.length > 0) return panelGridHtml(cities.map(cityHtml));
  return html`<div class="panel">${emptyHtml({ icon: "map-pinned", title: "В регионе пока нет городов с данными." })}</div>`;
}
