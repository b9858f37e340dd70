// A forecast may be partial, and its numbers may be texts. It is made whole here, so that no rule fails on it.
import type {
  PrecipitationWindow,
  WeatherDay,
  WeatherHour,
  WeatherNow,
  WeatherReport,
} from "../../../contracts/weather";
import { asFigure, asRecord, asRecords, asText, isRecord } from "../../parse";

/**
 * A JSON object whose members have not been checked yet.
 */
type Fields = Record<string, unknown>;

/**
 * Also gives windows with neither a start nor an end; the list in `parseWeatherDay` drops those
 * afterwards.
 */
function parseWindow({ start, end, peakTime, peakAmountMm }: Fields): PrecipitationWindow {
  return { start: asText(start), end: asText(end), peakTime: asText(peakTime), peakAmountMm: asFigure(peakAmountMm) };
}

/**
 * Members are picked by name, so whatever else the reply carries goes no further.
 */
function parseHour(hour: Fields): WeatherHour {
  return {
    time: asText(hour.time),
    symbolCode: asText(hour.symbolCode),
    temperatureC: asFigure(hour.temperatureC),
    precipitationMm: asFigure(hour.precipitationMm),
    precipitationProbabilityPct: asFigure(hour.precipitationProbabilityPct),
    windSpeedKph: asFigure(hour.windSpeedKph),
  };
}

/**
 * Gets an hour's precipitation as an amount for the next hour, unlike the entries of a day's
 * timeline.
 */
function parseNow(now: Fields): WeatherNow {
  return {
    time: asText(now.time),
    symbolCode: asText(now.symbolCode),
    temperatureC: asFigure(now.temperatureC),
    feelsLikeC: asFigure(now.feelsLikeC),
    windSpeedKph: asFigure(now.windSpeedKph),
    precipitationAmountNextHourMm: asFigure(now.precipitationAmountNextHourMm),
    precipitationProbabilityPct: asFigure(now.precipitationProbabilityPct),
  };
}

/**
 * Serves today and every listed day alike. An empty risk becomes "unknown", which the work
 * window's rules treat as something to watch and not as a calm day.
 */
export function parseWeatherDay(day: Fields): WeatherDay {
  // A reply may carry a list of windows or a single one, and the single one is wrapped so that the
  // rules read one list. An empty list is not null, so it stands and the single window is not
  // added to it.
  const windows = asRecords(day.precipitationWindows ?? [day.precipitationWindow]).map(parseWindow);
  return {
    date: asText(day.date),
    symbolCode: asText(day.symbolCode),
    temperatureMinC: asFigure(day.temperatureMinC),
    temperatureMaxC: asFigure(day.temperatureMaxC),
    feelsLikeMinC: asFigure(day.feelsLikeMinC),
    feelsLikeMaxC: asFigure(day.feelsLikeMaxC),
    precipitationRisk: asText(day.precipitationRisk) || "unknown",
    precipitationAmountMm: asFigure(day.precipitationAmountMm),
    precipitationProbabilityMaxPct: asFigure(day.precipitationProbabilityMaxPct),
    precipitationWindows: windows.filter(({ start, end }) => start || end),
    precipitationWindow: isRecord(day.precipitationWindow) ? parseWindow(day.precipitationWindow) : null,
    windSpeedMaxKph: asFigure(day.windSpeedMaxKph),
    sunrise: asText(day.sunrise),
    sunset: asText(day.sunset),
    timeline: asRecords(day.timeline).map(parseHour),
  };
}

/**
 * `available` and `stale` need a real true: the text "true" or a 1 counts as false. Without a
 * `today` the first listed day takes its place, so a reply of nothing but `days` still gives the
 * rules a day to work on. That day is then parsed twice, and `today` and `days[0]` are separate
 * objects.
 */
export function parseWeatherReport(reply: Fields): WeatherReport {
  const [city, attribution, days] = [asRecord(reply.city), asRecord(reply.attribution), asRecords(reply.days)];
  return {
    available: reply.available === true,
    errorCode: asText(reply.errorCode),
    city: { code: asText(city.code), title: asText(city.title), timezone: asText(city.timezone) },
    current: parseNow(asRecord(reply.current)),
    today: parseWeatherDay(asRecord(reply.today ?? days[0])),
    days: days.map(parseWeatherDay),
    provider: asText(reply.provider),
    source: asText(reply.source),
    attribution: { label: asText(attribution.label), url: asText(attribution.url) },
    stale: reply.stale === true,
    fetchedAt: asText(reply.fetchedAt),
  };
}
