// Home's hero and the shift board's strip.
import type { Html } from "../../contracts/html";
import type { WeatherReport } from "../../contracts/weather";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { operationalAdvice } from "../../lib/domain/weather/advice";
import { condition } from "../../lib/domain/weather/condition";
import { amountText, probabilityLabel, temperatureText, windText } from "../../lib/domain/weather/formats";
import { daylight, nextRainHint, riskTitle, workWindow } from "../../lib/domain/weather/work-window";
import { dayChip, intervalsText, peakText, weatherFactsHtml } from "./day-card";
import { joined, skyHtml, sourceHtml, updateHtml } from "./parts";

const SHOWN_DAYS = 3;

const PROVIDER_LABELS = new Map([
  ["met-no", "Данные: MET Norway"],
  ["open-meteo", "Данные: Open-Meteo"],
]);

function unavailableHtml(): Html {
  return html`<div class="panel weather-unavailable" role="status">${icon("cloud-off")}<strong>Погода временно недоступна</strong><small class="note">CRM и смены продолжают работать как обычно.</small></div>`;
}

function attributionHtml(report: WeatherReport): Html {
  const label = PROVIDER_LABELS.get(report.provider.toLowerCase()) ?? "Источник погоды";
  return sourceHtml(report, label, report.attribution.label || report.provider || label);
}

function daysHtml({ days, current, city }: WeatherReport, compact: boolean): Html {
  const cards = days
    .slice(0, SHOWN_DAYS)
    .map((day, position) => dayChip(day, position, compact, current.time, city.timezone));
  return html`<div class="weather-days">${cards}</div>`;
}

function currentHtml({ current: now, city }: WeatherReport): Html {
  const amount = now.precipitationAmountNextHourMm;
  const nextHour = joined(amount === null ? "" : amountText(amount), probabilityLabel(now.precipitationProbabilityPct));
  return html`<div class="weather-current">
    ${skyHtml(now.symbolCode)}
    <h3 class="caption">Погода · ${city.title || "город"}</h3>
    <strong>${temperatureText(now.temperatureC)}</strong>
    <p>${joined(condition(now.symbolCode).label, `ощущается ${temperatureText(now.feelsLikeC)}`, `ветер ${windText(now.windSpeedKph)}`)}</p>
    ${nextHour && html`<p class="note"><span>Ближайший час:</span> <span>${nextHour}</span></p>`}
  </div>`;
}

function decisionHtml(report: WeatherReport): Html {
  const { today, current, city } = report;
  const window = workWindow(today, current.time, city.timezone);
  const advice = operationalAdvice(report, window);
  const light = daylight(today);
  const rainHint = nextRainHint(today, city.timezone, current.time);
  return html`<section class="weather-decision" data-weather-tone="${advice.tone}" aria-label="Анализ погоды для смены">
    ${icon(advice.icon)}
    <div class="weather-advice">
      <small class="caption">${joined("Условия для смены", window.reason === "after_sunset" ? "световой день завершён" : riskTitle(today))}</small>
      <strong class="title">${advice.tone === "danger" || window.start === null ? advice.title : `Лучшее окно: ${window.label}`}</strong>
      <p><span>${advice.text}</span>${rainHint && html` <span>${rainHint}</span>`}</p>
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

export function heroHtml(report: WeatherReport): Html {
  if (!report.available) return unavailableHtml();
  return html`<div class="panel weather-hero">
    ${currentHtml(report)}${decisionHtml(report)}${daysHtml(report, false)}
    <footer class="note">${updateHtml(report)}${attributionHtml(report)}</footer>
  </div>`;
}

export function shiftStripHtml(report: WeatherReport): Html {
  if (!report.available) return unavailableHtml();
  return html`<div class="panel weather-strip">
    <header><h3>${icon("cloud-sun")}<span>Погода для смен</span></h3><p class="note">${updateHtml(report)}</p></header>
    ${daysHtml(report, true)}
    <footer class="note">${attributionHtml(report)}</footer>
  </div>`;
}
