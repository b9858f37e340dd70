/*
 * Turns a city's forecast into one line of text for its plan date. weatherText first settles which
 * date the line is about, then looks that day up in the report and joins the parts that are known
 * with " · ". A forecast still loading, or one without a usable day, gives a fixed sentence
 * instead. The age of the reading is judged against the clock at the moment of the call.
 */
import type { PrecipitationWindow, WeatherReport } from "../../contracts/weather";
import { cityDateIso, cityOperationalDateIso } from "../../lib/domain/dates";
import { clockOf } from "../../lib/domain/weather/clock";
import type { City } from "./cities";
import { dateText, formatCount } from "./format";

export const FORECAST_HOLDS_MS = 300_000;

export interface Forecast {
  /** Nothing while the first read is under way; null when it was refused. */
  report: WeatherReport | null | undefined;
  at: number;
}

/** After midnight the running day still works under its old date, and needs the weather of the new one. */
function forecastDate({ planDate, timezone }: City): string {
  try {
    // With a plan for the 16th still running at 01:00 on the 17th, the operational date is the
    // 16th and the result is the 17th.
    return planDate === cityOperationalDateIso(timezone) ? cityDateIso(timezone) : planDate;
  } catch {
    return planDate;
  }
}

function windowText({ start, end }: PrecipitationWindow): string {
  // A time that clockOf cannot turn into a clock reading falls back to its leading HH:MM, and
  // failing that to an empty string.
  const [from, until] = [start, end].map((time) => clockOf(time) || /^\d{2}:\d{2}/.exec(time)?.[0] || "");
  if (!from) return "";
  return until ? `${from}–${until}` : `с ${from}`;
}

export function weatherText(city: City, forecast: Forecast | undefined): string {
  if (!forecast || forecast.report === undefined) return "Прогноз загружается";
  const { report, at } = forecast;
  const date = forecastDate(city);
  // A report for another city counts as no forecast; the codes are compared without regard to
  // case.
  const isOwn = report?.available && report.city.code.toLowerCase() === city.code.toLowerCase();
  const day = isOwn ? report.days.find((listed) => listed.date === date) : undefined;
  if (!report || !day) return "Прогноз на дату недоступен";

  const { temperatureMinC: low, temperatureMaxC: high, precipitationAmountMm: amount, windSpeedMaxKph: wind } = day;
  // Windows without a readable start come back empty and are dropped here; if none is left, the
  // line falls back to the day's amount.
  const windows = day.precipitationWindows.map(windowText).filter(Boolean).join(", ");
  const rain =
    amount === null ? "Осадки неизвестны" : amount === 0 ? "Без осадков" : `Осадки ${formatCount(amount)} мм`;
  return [
    date !== city.planDate && `${dateText(date)} · ночная смена`,
    low !== null && high !== null && `${formatCount(low)}…${formatCount(high)}°`,
    windows ? `Осадки ${windows}` : rain,
    wind !== null && `Ветер до ${formatCount(wind)} км/ч`,
    (report.stale || Date.now() - at > FORECAST_HOLDS_MS) && "устаревший прогноз",
    report.attribution.label || report.provider,
  ]
    .filter(Boolean)
    .join(" · ");
}
