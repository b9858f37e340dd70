/*
 * Turns a filter and the list of cities into the leaderboard's controls and notes. The functions
 * keep no state and attach no listeners: the data-lbb marks in their markup tell a handler
 * elsewhere what was pressed or chosen. An empty city means all cities throughout, and it decides
 * whether the links to cities apart appear. NO_FILTER is the yardstick for whether there is
 * anything to reset.
 */
import type { CityRecord } from "../../contracts/city";
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { classes } from "../../lib/dom/marks";
import { cityFacts } from "../../lib/domain/city";
import { GAMIF_PERIOD_LABEL } from "../../lib/domain/game-periods";
import { buttonHtml, segmentsHtml } from "../../lib/screen/look/controls";
import { emptyHtml } from "../../lib/screen/look/panels";
import { currencySign } from "../../lib/screen/money-field";
import { LBB_METRICS, type Metric } from "./ranking";

export interface Filter {
  period: string;
  /** Empty for all cities. */
  city: string;
}

/**
 * nobodyHtml compares against both fields, so a field added to Filter has to be compared there
 * too.
 */
export const NO_FILTER: Filter = { period: "month", city: "" };

/**
 * The order of the entries in the label table is the order of the buttons.
 */
const PERIODS = Object.entries(GAMIF_PERIOD_LABEL).map(([value, label]) => ({ value, label }));
const METRICS = Object.entries(LBB_METRICS).map(([value, { label, icon }]) => ({ value, label, icon }));

/** Only the board has a metric. */
export function filtersHtml({ period, city }: Filter, cities: readonly CityRecord[], metric?: Metric): Html {
  // The first option has the empty code, so a filter without a city selects it by the same
  // comparison as any other.
  const options = [{ code: "", title: "Все города" }, ...cities].map(
    ({ code, title }) => html`<option value="${code}" ${code === city && html`selected`}>${title}</option>`,
  );
  return html`${segmentsHtml({ label: "Период", mark: "data-lbb-period", chosen: period, choices: PERIODS })}
    ${metric && html`<div class="${classes("leaders-metric", metric === "revenue" && "folds")}">${segmentsHtml({ label: "Метрика рейтинга", mark: "data-lbb-metric", chosen: metric, choices: METRICS })}</div>`}
    <select id="lbCity" class="${classes("input", !city && "folds")}" aria-label="Город рейтинга" data-lbb-city>${options}</select>`;
}

/** «Все города» adds up one currency. Every other city has a board of its own, a press away. */
export function apartHtml(cities: readonly CityRecord[], { city }: Filter, currencyCode: string): Html | false {
  // A missing currency code counts as RUB. On a rouble board a city counted in tenge is listed
  // here and a rouble city is not.
  const apart = cities.filter(({ code }) => cityFacts(cities, code).currency !== (currencyCode || "RUB"));
  // With one city chosen there is no sum across cities to explain, and with none left out there is
  // nothing to link to.
  if (city || !apart.length) return false;
  const links = apart.map(({ code, title }) =>
    buttonHtml({
      label: title || code,
      isSmall: true,
      marks: { "data-key": code, "data-lbb-apart": code, "data-i18n-skip": true },
    }),
  );
  return html`<span>${`Здесь города, где считают в ${currencySign(currencyCode || "RUB")}. Отдельный рейтинг:`}</span>${links}`;
}

export function nobodyHtml({ period, city }: Filter): Html {
  const [icon, title] = ["trophy", "Нет закрытых выходов за период"];
  // At the default filter a reset would change nothing, so the text points to the workday instead.
  // Changing either the period or the city brings the button.
  if (period === NO_FILTER.period && city === NO_FILTER.city)
    return emptyHtml({ icon, title, text: "Рейтинг наполняется закрытыми днями. Начни с «Рабочего дня»." });
  return emptyHtml({
    icon,
    title,
    text: "Рейтинг наполняется закрытыми днями. Попробуй другой период или город.",
    action: buttonHtml({ label: "Сбросить фильтры", icon: "rotate-ccw", marks: { "data-lbb-reset": true } }),
  });
}
