// One day: in full for the hero, compact for the strip.
import type { Html } from "../../contracts/html";
import type { WeatherDay, WeatherHour } from "../../contracts/weather";
import { dotted } from "../../lib/dom/dotted";
import { type HtmlValue, html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { minuteOf } from "../../lib/domain/weather/clock";
import {
  amountText,
  dateLabel,
  probabilityLabel,
  rainWindowLabel,
  range,
  temperatureText,
  timeText,
  windText,
} from "../../lib/domain/weather/formats";
import { daylight, workWindow } from "../../lib/domain/weather/work-window";
import { joined, skyHtml } from "./parts";

/**
 * Keys are the values of precipitationRisk; a value that is not listed here gets the fallback
 * wording in compactFactsHtml.
 */
const RISK_LABELS = new Map([
  ["none", "без осадков"],
  ["low", "небольшие осадки"],
  ["medium", "заметные осадки"],
  ["high", "сильные осадки"],
]);

/** A fact without a value is left out. */
export function weatherFactsHtml(facts: readonly (readonly [label: string, value: HtmlValue])[]): Html {
  // An empty string is falsy, so it stands in for its whole row. Callers rely on this and pass ""
  // for a fact they don't have.
  const rows = facts.map(([label, value]) => value && html`<div><dt>${label}</dt><dd>${value}</dd></div>`);
  return html`<dl class="weather-facts">${rows}</dl>`;
}

export function temperatureSpan({ temperatureMinC, temperatureMaxC }: WeatherDay): string {
  return `${temperatureText(temperatureMinC)}…${temperatureText(temperatureMaxC)}`;
}

/**
 * The empty string on a day without windows doubles as the sign of a dry day: fullFactsHtml and
 * the hero's advice turn it into "Нет".
 */
export function intervalsText(day: WeatherDay): string {
  return day.precipitationWindows.length ? rainWindowLabel(day) : "";
}

/**
 * Without a peak time there is no text at all; with a time but no amount, the time stands alone.
 */
export function peakText({ precipitationWindow: main }: WeatherDay): string {
  if (!main?.peakTime) return "";
  return joined(timeText(main.peakTime), main.peakAmountMm === null ? "" : amountText(main.peakAmountMm));
}

function hourHtml(hour: WeatherHour): Html {
  const { precipitationMm: amount, precipitationProbabilityPct: chance } = hour;
  // Both null and 0 count as not wet and read "сухо". For a wet hour the chance is rounded and
  // added if known, so 62.5 gives 63% after the amount.
  const isWet = amount !== null && amount > 0;
  const rain = isWet ? joined(amountText(amount), chance === null ? "" : `${Math.round(chance)}%`) : "сухо";
  return html`<li data-wet="${String(isWet)}"><time>${timeText(hour.time)}</time>${skyHtml(hour.symbolCode)}<b>${temperatureText(hour.temperatureC)}</b><span class="weather-hour-rain">${rain}</span><span>${windText(hour.windSpeedKph)}</span></li>`;
}

function hourlyHtml({ timeline }: WeatherDay): HtmlValue {
  // Keeps the hours from 06:00 to 23:00, both ends included: minutes 360 to 1380. An hour whose
  // time can't be read as a minute is kept as well.
  const hours = timeline.filter(({ time }) => {
    const minute = minuteOf(time);
    return minute === null || (minute >= 6 * 60 && minute <= 23 * 60);
  });
  // Nothing instead of a fold that would open on an empty list.
  if (!hours.length) return "";
  return html`<details class="weather-hours"><summary>${icon("clock")}<span>Почасовой прогноз</span>${icon("chevron-down", "weather-fold")}</summary><ol>${hours.map(hourHtml)}</ol></details>`;
}

function fullFactsHtml(day: WeatherDay): Html {
  // Intervals are worked out once because two rows depend on them: their own, which disappears
  // when empty, and "Осадки", which shows amount and probability only if there are intervals.
  const [light, intervals] = [daylight(day), intervalsText(day)];
  const rain = joined(amountText(day.precipitationAmountMm), probabilityLabel(day.precipitationProbabilityMaxPct));
  return html`${weatherFactsHtml([
    ["Ощущается", range(day.feelsLikeMinC, day.feelsLikeMaxC)],
    ["Осадки", intervals ? rain : "Нет"],
    ["Интервалы", intervals],
    ["Пик", peakText(day)],
    ["Ветер", windText(day.windSpeedMaxKph)],
    ["Свет", joined(light.label, light.duration)],
  ])}${hourlyHtml(day)}`;
}

function compactFactsHtml(day: WeatherDay): Html {
  // joined drops the intervals when they are empty, so a dry day goes straight from the risk to
  // the wind.
  const risk = RISK_LABELS.get(day.precipitationRisk) ?? "риск уточняется";
  return html`<small class="note">${dotted(joined(risk, intervalsText(day), `ветер ${windText(day.windSpeedMaxKph)}`))}</small>`;
}

/**
 * The hero and the strip share this card. Compact takes a higher heading, a one-line note and no
 * caption over the window; the full form adds the table of facts and the hourly fold. Position
 * goes to dateLabel, so it must be the day's place in the report, counted from 0.
 */
export function dayChip(day: WeatherDay, position: number, compact = false, currentTime = "", zone = ""): Html {
  // The current time and the zone let the window take account of the moment; both default to empty
  // strings for a caller that has neither.
  const window = workWindow(day, currentTime, zone);
  const label = dateLabel(day.date, position);
  return html`<article class="weather-day" data-key="${day.date}" data-risk="${day.precipitationRisk}">
    <header>${compact ? html`<h3>${label}</h3>` : html`<h4>${label}</h4>`}${skyHtml(day.symbolCode)}<strong>${temperatureSpan(day)}</strong></header>
    <p class="weather-window" data-weather-tone="${window.tone}">${icon("clock")}${!compact && html`<span>Лучшее окно</span>`}<b>${window.label}</b></p>
    ${compact ? compactFactsHtml(day) : fullFactsHtml(day)}
  </article>`;
}
