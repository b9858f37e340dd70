// One line of a fixed height. What has no room in it opens over the day's figures, so the cards never move.
import type { Html } from "../../contracts/html";
import type { WeatherDay, WeatherReport, WorkdayWeatherOptions } from "../../contracts/weather";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { dayAndMonth } from "../../lib/domain/calendar";
import { cityNow, clockOf, minuteOf, workdayWeatherDates } from "../../lib/domain/weather/clock";
import { condition } from "../../lib/domain/weather/condition";
import {
  amountText,
  probabilityLabel,
  spanLabel,
  temperatureText,
  timeText,
  windText,
} from "../../lib/domain/weather/formats";
import { parseWeatherDay } from "../../lib/domain/weather/report";
import { joined, skyHtml, sourceHtml, updateHtml } from "./parts";

interface Metric {
  icon: string;
  label: string;
  value: string;
  note: string;
  mark?: "alert" | "evening";
}

/**
 * An amount of null means unknown and one of 0 means dry, so the two get different texts. The note
 * prefers the hours of rain and falls back to the probability when no window has a readable start.
 */
function rainMetric(day: WeatherDay): Metric {
  const amount = day.precipitationAmountMm;
  const times = day.precipitationWindows
    .filter(({ start }) => clockOf(start))
    .map(({ start, end }) => spanLabel(clockOf(start), clockOf(end)));
  // For null this text goes unused, because `value` below checks for null itself.
  const known = amount === 0 ? "Без осадков" : amountText(amount);
  return {
    icon: "cloud-rain",
    label: "Осадки",
    value: amount === null ? "Нет данных" : known,
    note:
      times.join(", ") ||
      probabilityLabel(day.precipitationProbabilityMaxPct, amount === 0 ? "Сегодня" : "Время уточняется"),
    mark: day.precipitationRisk === "high" ? "alert" : undefined,
  };
}

/**
 * Two sources meet here: the speed comes from the current reading, the maximum from the day's
 * forecast. Either can be missing without the other.
 */
function windMetric({ current }: WeatherReport, { windSpeedMaxKph: most }: WeatherDay): Metric {
  const note = most === null ? "Максимум неизвестен" : `До ${windText(most)}`;
  return { icon: "wind", label: "Ветер", value: windText(current.windSpeedKph), note };
}

/** The city's clock times are compared: the sunset's own stamp may name no zone, and the reader's is another one. */
function sunMetric({ city }: WeatherReport, { sunrise, sunset }: WeatherDay): Metric {
  const [now, end] = [cityNow(city.timezone).minute, minuteOf(sunset)];
  // With 1290 now and the sunset at 1270 the sun has set, and an equal minute counts as set too.
  // If either time is unknown, the note keeps to the sunrise.
  const hasSet = now !== null && end !== null && now >= end;
  const note = hasSet ? "Солнце уже зашло" : `Восход ${timeText(sunrise)}`;
  return { icon: "sunset", label: "Закат", value: timeText(sunset), note, mark: hasSet ? "evening" : undefined };
}

function metricHtml({ icon: name, label, value, note, mark }: Metric): Html {
  return html`<span class="weather-metric" data-mark="${mark}">${icon(name)}<span class="weather-label">${label}</span> <b>${value}</b> <small>${note}</small></span>`;
}

/**
 * The current figures come straight from the report, while rain, the wind's maximum and sunlight
 * come from the day that matches the forecast date. The two parts can therefore be incomplete
 * independently.
 */
function lineHtml(report: WeatherReport, { date, title }: WorkdayWeatherOptions): Html {
  const { current: now, stale, provider, attribution } = report;
  const { calendarDate, forecastDate } = workdayWeatherDates(date, report.city.timezone);
  // Without a forecast date no day may match, not even one whose own date is empty. An empty
  // object is then parsed into a day, so the metrics below get a complete shape and show their
  // texts for missing data.
  const day = report.days.find((known) => forecastDate && known.date === forecastDate) ?? parseWeatherDay({});
  const age = stale ? "последние данные" : "сейчас";
  const felt = now.feelsLikeC === null ? "Ощущается: нет данных" : `Ощущается ${temperatureText(now.feelsLikeC)}`;
  const source = provider === "met-no" ? "MET Norway" : attribution.label || provider || "Источник";
  // Built once and placed twice, in the summary and in the opened details, so what is cut off in
  // the line reads the same below.
  const figures = html`<span class="weather-metric weather-now">${skyHtml(now.symbolCode)}<b>${temperatureText(now.temperatureC)}</b> <span class="weather-label">${condition(now.symbolCode).label}</span> <small>${felt}</small></span>
    ${[rainMetric(day), windMetric(report, day), sunMetric(report, day)].map(metricHtml)}`;

  // A native details element opens and closes by itself. The workday line closes it by removing
  // `open`, so that attribute is the only state.
  return html`<details class="weather-line">
    <summary><span class="weather-figures"><span class="weather-age">${stale && icon("history")}<span class="weather-label">${age}</span></span>${figures}</span>${icon("chevron-down", "weather-fold")}</summary>
    <div class="weather-more">
      <p class="caption">${joined(title, age, calendarDate && dayAndMonth(calendarDate))}</p>
      ${figures}
      <footer class="note">
        ${forecastDate && html`<span>Осадки, максимум ветра и свет — на сегодня, ${dayAndMonth(forecastDate)}.</span>`}
        ${updateHtml(report)}${sourceHtml(report, `Данные: ${source}`, source)}
      </footer>
    </div>
  </details>`;
}

/**
 * Has no details element, so there is nothing to unfold while loading or after a failure. The
 * city's title stays visible to tell whose weather is absent.
 */
function absenceHtml({ title }: WorkdayWeatherOptions, loading: boolean): Html {
  const text = loading ? "Загружаю погоду сейчас" : "Погода временно недоступна";
  return html`<p class="weather-absent">${icon(loading ? "cloud-sun" : "cloud-off")}<span>${text}</span> <small>${joined(title, "сейчас")}</small></p>`;
}

/**
 * Loading wins over a report: even a good one is not shown while `loading` is true. A null report
 * and one marked unavailable end in the same absence text.
 */
export function workdayWeatherHtml(
  report: WeatherReport | null,
  options: WorkdayWeatherOptions,
  loading = false,
): Html {
  // The refresh button follows either variant, outside of the part that changes. It is therefore
  // there after a failure too, when it is needed to ask again.
  return html`${report?.available && !loading ? lineHtml(report, options) : absenceHtml(options, loading)}
    <button class="btn btn-quiet btn-sm btn-icon" type="button" data-weather-refresh aria-label="Обновить погоду" title="Обновить погоду">${icon("refresh-cw")}</button>`;
}
