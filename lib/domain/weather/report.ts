// A forecast may be partial, and its numbers may be texts. It is made whole here, so that no rule fails on it.
import type {
  Measure,
  PrecipitationWindow,
  WeatherDay,
  WeatherHour,
  WeatherNow,
  WeatherReport,
} from "../../../contracts/weather";
import { asNumber, asRecord, asRecords, asText, isRecord } from "../../parse";

type Fields = Record<string, unknown>;

function measure(value: unknown): Measure {
  const number = asNumber(value, Number.NaN);
  return Number.isNaN(number) ? null : number;
}

function parseWindow({ start, end, peakTime, peakAmountMm }: Fields): PrecipitationWindow {
  return { start: asText(start), end: asText(end), peakTime: asText(peakTime), peakAmountMm: measure(peakAmountMm) };
}

function parseHour(hour: Fields): WeatherHour {
  return {
    time: asText(hour.time),
    symbolCode: asText(hour.symbolCode),
    temperatureC: measure(hour.temperatureC),
    precipitationMm: measure(hour.precipitationMm),
    precipitationProbabilityPct: measure(hour.precipitationProbabilityPct),
    windSpeedKph: measure(hour.windSpeedKph),
  };
}

function parseNow(now: Fields): WeatherNow {
  return {
    time: asText(now.time),
    symbolCode: asText(now.symbolCode),
    temperatureC: measure(now.temperatureC),
    feelsLikeC: measure(now.feelsLikeC),
    windSpeedKph: measure(now.windSpeedKph),
    precipitationAmountNextHourMm: measure(now.precipitationAmountNextHourMm),
    precipitationProbabilityPct: measure(now.precipitationProbabilityPct),
  };
}

export function parseWeatherDay(day: Fields): WeatherDay {
  const windows = asRecords(day.precipitationWindows ?? [day.precipitationWindow]).map(parseWindow);
  return {
    date: asText(day.date),
    symbolCode: asText(day.symbolCode),
    temperatureMinC: measure(day.temperatureMinC),
    temperatureMaxC: measure(day.temperatureMaxC),
    feelsLikeMinC: measure(day.feelsLikeMinC),
    feelsLikeMaxC: measure(day.feelsLikeMaxC),
    precipitationRisk: asText(day.precipitationRisk) || "unknown",
    precipitationAmountMm: measure(day.precipitationAmountMm),
    precipitationProbabilityMaxPct: measure(day.precipitationProbabilityMaxPct),
    precipitationWindows: windows.filter(({ start, end }) => start || end),
    precipitationWindow: isRecord(day.precipitationWindow) ? parseWindow(day.precipitationWindow) : null,
    windSpeedMaxKph: measure(day.windSpeedMaxKph),
    sunrise: asText(day.sunrise),
    sunset: asText(day.sunset),
    timeline: asRecords(day.timeline).map(parseHour),
  };
}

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
