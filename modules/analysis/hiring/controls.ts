/*
 * Draws the filters of the hiring report and turns a raw period value back into one the report
 * knows. Nothing is remembered here: the choice, status text and staleness arrive with each call,
 * and the data attributes are the names under which the screen binds its actions.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import type { CityChoice, HiringPeriod } from "./report";

const PERIODS: readonly { value: HiringPeriod; label: string }[] = [
  { value: "month", label: "Выбранный месяц" },
  { value: "30", label: "30 дней" },
  { value: "90", label: "90 дней" },
];

export function periodNamed(value: string): HiringPeriod {
  // An unlisted value such as "60" becomes "month".
  return PERIODS.find((period) => period.value === value)?.value ?? "month";
}

interface Controls {
  cities: readonly CityChoice[];
  city: string;
  period: HiringPeriod;
  status: string;
  isStale: boolean;
}

export function controlsHtml({ cities, city, period, status, isStale }: Controls): Html {
  const options = [{ code: "all", title: "Все доступные" }, ...cities].map(
    ({ code, title }) =>
      html`<option value="${code}" data-key="${code}" ${code === city && "selected"}>${title}</option>`,
  );
  // The section may fold only while both filters stand at their defaults and the last read has not
  // failed. Otherwise a narrowed or outdated report would hide its explanation.
  const stays = isStale || city !== "all" || period !== "month";
  return html`<section class="${classes("panel hiring-controls", !stays && "folds")}" aria-label="Фильтры аналитики найма">
    <div class="hiring-title">
      <p class="note">АТРИБУЦИЯ <span role="status">${status}</span></p>
      <h3 class="analysis-heading">Откуда приходят и кто доводит до выхода</h3>
    </div>
    <label class="hiring-city"><span class="caption">Город</span><select class="input" data-hiring-city>${options}</select></label>
    ${segmentsHtml({ label: "Период", mark: "data-hiring-period", chosen: period, choices: PERIODS })}
  </section>`;
}
