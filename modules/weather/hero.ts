// Home's hero and the shift board's strip.
import type { Html } from "../../contracts/html";
import type { WeatherReport } from "../../contracts/weather";
import { type HtmlValue, html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { operationalAdvice } from "../../lib/domain/weather/advice";
import { condition } from "../../lib/domain/weather/condition";
import { amountText, dateLabel, probabilityLabel, temperatureText, windText } from "../../lib/domain/weather/formats";
import { daylight, nextRainHint, riskTitle, workWindow } from "../../lib/domain/weather/work-window";
import { dayChip, intervalsText, peakText, temperatureSpan, weatherFactsHtml } from "./day-card";
import { joined, skyHtml, sourceHtml, updateHtml } from "./parts";

/**
 * Shared by the day cards and the folded summary, so that unfolding the hero shows the same days
 * in detail.
 */
const SHOWN_DAYS = 3;

/**
 * Keys are in lower case, because attributionHtml lowers the provider before it looks here.
 */
const PROVIDER_LABELS = new Map([
  ["met-no", "Данные: MET Norway"],
  ["open-meteo", "Данные: Open-Meteo"],
]);

/**
 * Stands in for both the hero and the strip when the report is not available, and tells staff that
 * the rest of the system goes on working.
 */
function unavailableHtml(): Html {
  return html`<div class="panel weather-unavailable" role="status">${icon("cloud-off")}<strong>Погода временно недоступна</strong><small class="note">CRM и смены продолжают работать как обычно.</small></div>`;
}

function attributionHtml(report: WeatherReport): Html {
  // An unknown provider still gets a general label. The tooltip is more exact: it prefers the
  // attribution's own label, then the provider's raw name, and falls back to this label when both
  // are empty.
  const label = PROVIDER_LABELS.get(report.provider.toLowerCase()) ?? "Источник погоды";
  return sourceHtml(report, label, report.attribution.label || report.provider || label);
}

function daysHtml({ days, current, city }: WeatherReport, compact: boolean): Html {
  // The cut comes before the map, so position runs from 0 to 2 at most. A report with fewer days
  // simply gives fewer cards.
  const cards = days
    .slice(0, SHOWN_DAYS)
    .map((day, position) => dayChip(day, position, compact, current.time, city.timezone));
  return html`<div class="weather-days">${cards}</div>`;
}

function currentHtml({ current: now, city }: WeatherReport): Html {
  return html`<span class="weather-current">
    ${skyHtml(now.symbolCode)}<strong>${temperatureText(now.temperatureC)}</strong>
    <span class="weather-lines">
      <b>Погода · ${city.title || "город"}</b>
      <small class="note">${conditionsText(now)}</small>
    </span>
  </span>`;
}

/**
 * Used twice in the hero, in the summary line and again in the unfolded advice, so a change of
 * wording shows in both.
 */
function conditionsText({ symbolCode, feelsLikeC, windSpeedKph }: WeatherReport["current"]): string {
  return joined(
    condition(symbolCode).label,
    `ощущается ${temperatureText(feelsLikeC)}`,
    `ветер ${windText(windSpeedKph)}`,
  );
}

function nextHourHtml({ current: now }: WeatherReport): HtmlValue {
  const amount = now.precipitationAmountNextHourMm;
  // If neither the amount nor the probability gives any text, joined returns an empty string and
  // the whole paragraph is left out. An amount of 0 is a known value and still goes through
  // amountText; only null is skipped.
  const nextHour = joined(amount === null ? "" : amountText(amount), probabilityLabel(now.precipitationProbabilityPct));
  return nextHour && html`<p class="note"><span>Ближайший час:</span> <span>${nextHour}</span></p>`;
}

/**
 * Boils the report down to the one verdict the hero shows. The window is worked out first and
 * handed to operationalAdvice, so that the advice and the title speak of the same hours.
 */
function decisionOf(report: WeatherReport) {
  const { today, current, city } = report;
  const window = workWindow(today, current.time, city.timezone);
  const advice = operationalAdvice(report, window);
  // The advice is spread first because title must replace the one it brings. A danger keeps its
  // own title even when a window exists, and so does a day whose window has no start; otherwise
  // the title names the window. After sunset the caption says that daylight is over and leaves out
  // the day's risk.
  return {
    ...advice,
    caption: joined(
      "Условия для смены",
      window.reason === "after_sunset" ? "световой день завершён" : riskTitle(today),
    ),
    title: advice.tone === "danger" || window.start === null ? advice.title : `Лучшее окно: ${window.label}`,
  };
}

/**
 * Taken from the function itself, so a field added to the advice reaches verdictHtml and
 * adviceHtml without a second declaration.
 */
type Decision = ReturnType<typeof decisionOf>;

/**
 * The icon field is renamed to name here, since icon is also the imported function that draws it.
 */
function verdictHtml({ tone, icon: name, caption, title }: Decision): Html {
  return html`<span class="weather-verdict" data-weather-tone="${tone}">
    ${icon(name)}<span class="weather-lines"><b>${title}</b><small class="note">${caption}</small></span>
  </span>`;
}

function outlookHtml({ days }: WeatherReport): Html {
  const brief = days.slice(0, SHOWN_DAYS).map(
    (day, position) => html`<span>${skyHtml(day.symbolCode)}<span class="weather-lines">
      <b>${temperatureSpan(day)}</b><small class="note">${dateLabel(day.date, position)}</small>
    </span></span>`,
  );
  return html`<span class="weather-outlook">${brief}</span>`;
}

/**
 * The unfolded half of the verdict: it takes tone and caption from the same decision as the
 * summary and adds the longer text. An empty rain hint leaves no span behind. In the facts, "Нет"
 * is put in for missing intervals because an empty value would drop the row, which is what happens
 * to a missing peak.
 */
function adviceHtml(report: WeatherReport, { tone, caption, text }: Decision): Html {
  const { today, current, city } = report;
  const light = daylight(today);
  const rainHint = nextRainHint(today, city.timezone, current.time);
  return html`<section class="weather-decision" data-weather-tone="${tone}" aria-label="Анализ погоды для смены">
    <div class="weather-advice">
      <small class="caption weather-unfitted">${caption}</small>
      <p><span>${text}</span>${rainHint && html` <span>${rainHint}</span>`}</p>
      <p class="note weather-unfitted">${conditionsText(current)}</p>
      ${nextHourHtml(report)}
    </div>
    <a class="btn btn-sm" href="#shifts">Открыть смены</a>
    ${weatherFactsHtml([
      ["Осадки", intervalsText(today) || "Нет"],
      ["Пик", peakText(today)],
      ["Ветер до", windText(today.windSpeedMaxKph)],
      ["Свет", html`<span>${light.label}</span> <small class="note">${light.duration}</small>`],
    ])}
  </section>`;
}

/** One line until it is unfolded: it stands above the takings, which must show without scrolling. */
export function heroHtml(report: WeatherReport): Html {
  // Checked before anything else, as the parts below read the current hour and the days of the
  // report.
  if (!report.available) return unavailableHtml();
  // Worked out once and passed to both halves, so the folded line and the advice under it cannot
  // disagree.
  const decision = decisionOf(report);
  return html`<details class="panel weather-hero">
    <summary>
      ${currentHtml(report)}${verdictHtml(decision)}${outlookHtml(report)}
      ${report.stale && html`<span class="weather-update is-stale" role="img" title="Сохранённый прогноз" aria-label="Сохранённый прогноз">${icon("history")}</span>`}
      ${icon("chevron-down", "weather-fold")}
    </summary>
    <div class="weather-unfolded">
      ${adviceHtml(report, decision)}${daysHtml(report, false)}
      <footer class="note">${updateHtml(report)}${attributionHtml(report)}</footer>
    </div>
  </details>`;
}

/**
 * Shows the days in compact form and no overall verdict; each card carries its own best window.
 * Staleness is told by updateHtml in the header, where the hero also puts an icon in its summary.
 */
export function shiftStripHtml(report: WeatherReport): Html {
  if (!report.available) return unavailableHtml();
  return html`<div class="panel weather-strip">
    <header><h2>${icon("cloud-sun")}<span>Погода для смен</span></h2><p class="note">${updateHtml(report)}</p></header>
    ${daysHtml(report, true)}
    <footer class="note">${attributionHtml(report)}</footer>
  </div>`;
}
