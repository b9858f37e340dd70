/** Under the days: each decade against its plan, and the average day. */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { decadeOf } from "../../../lib/domain/calendar";
import { chipHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { panelGridHtml } from "../../../lib/screen/look/panels";
import { toneClass } from "../../../lib/screen/look/tone";
import { money } from "../../../lib/screen/rail-figures";
import { DECADES, type Month } from "../month/model";
import { fulfilmentHue, wholePercent } from "../percent";
import { paceTone } from "../rail/progress-cards";
import { averageText } from "../rail/tiles";
import type { Targets } from "../targets";

/**
 * Without a plan there is nothing to judge the forecast by, so it is printed with no tone. Meeting
 * the plan exactly counts as good.
 */
function forecastHtml(forecast: number, plan: number): Html {
  if (plan <= 0) return html`<p class="note">прогноз ${money(forecast)}</p>`;
  return html`<p class="note ${toneClass(forecast >= plan ? "good" : "warn")}">прогноз ${money(forecast)} из ${money(plan)}</p>`;
}

function decadeHtml({ number, key, label, hint }: (typeof DECADES)[number], month: Month, targets: Targets): Html {
  const { sum } = month.totals[key];
  // decadeOf answers with a string, hence the conversion of the number before comparing.
  const dates = month.days.map(({ date }) => date).filter((date) => decadeOf(date) === String(number));
  // Today counts as elapsed. With every day listed and today the 14th, the second decade has 4
  // elapsed days and the third has 0, which dims it as future; in a past month all the days count.
  const elapsed = dates.filter((date) => date <= month.todayDate).length;
  const isRunning = dates.includes(month.todayDate);
  const plan = targets.planOf(number);
  const percent = wholePercent(sum, plan);
  // The projection belongs to the running decade, so it is used only under isRunning. When there
  // is none, the pace is judged as if it were 0 and the forecast line is left out.
  const forecast = targets.target()?.projectedDecade;
  // While it runs it is judged by where it leads, as the month is.
  const hue = isRunning ? paceTone({ target: plan, projected: forecast ?? 0 }) : fulfilmentHue(percent);
  // False without a plan or before the first day of the decade, and that one value hides both the
  // percentage and the meter.
  const tone = plan > 0 && elapsed > 0 && hue;
  const planText = plan > 0 ? `план ${money(plan)}` : "план не задан";
  return html`<section class="${classes("card sumb-decade", elapsed === 0 && "is-future")}" data-key="${key}">
    <h3 class="caption"><span>${label} · ${hint}</span>${isRunning && chipHtml("идёт", "info")}</h3>
    <div class="figure-line"><strong class="figure">${money(sum)}</strong>${tone && html`<span class="change ${toneClass(tone)}">${percent}%</span>`}</div>
    ${tone && meterHtml({ value: percent, of: 100, tone })}
    ${isRunning && typeof forecast === "number" && forecastHtml(forecast, plan)}
    <footer>${targets.mayEdit() ? targets.planHtml(number) : html`<span class="note">${planText}</span>`}</footer>
  </section>`;
}

/**
 * One card for each decade and a last one for the average day. The net line needs average takings
 * above zero, so a month without them shows no net figure.
 */
export function decadesHtml(month: Month, targets: Targets): Html {
  const { sum, net } = month.totals.average;
  const average = html`<section class="card sumb-decade is-avg" data-key="average">
    <h3 class="caption">Среднее · в день</h3>
    <strong class="figure">${averageText(month)}</strong>
    <footer>${sum > 0 && html`<span class="note">чистыми ${money(net)}</span>`}</footer>
  </section>`;
  return panelGridHtml([DECADES.map((decade) => decadeHtml(decade, month, targets)), average], 220);
}
