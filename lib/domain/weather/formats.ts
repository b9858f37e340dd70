/*
 * Turns the figures and times of a forecast into short Russian texts. Unknown measures become a
 * dash or the caller's fallback, so callers need no null checks of their own. Ranges and rain
 * windows are put together from the simpler formatters.
 */
import type { Measure, WeatherDay } from "../../../contracts/weather";
import { clockOf } from "./clock";

export function temperatureText(degrees: Measure): string {
  // The sign is taken before rounding: 0.3 becomes "+0°", while -0.3 becomes "0°", since a
  // negative zero prints without its minus.
  return degrees === null ? "—" : `${degrees > 0 ? "+" : ""}${Math.round(degrees)}°`;
}

export function windText(speed: Measure): string {
  return speed === null ? "—" : `${Math.round(speed)} км/ч`;
}

export function amountText(millimetres: Measure): string {
  return millimetres === null ? "—" : `${millimetres.toLocaleString("ru-RU", { maximumFractionDigits: 1 })} мм`;
}

export function timeText(time: string): string {
  return clockOf(time) || "—";
}

export function durationText(total: number): string {
  // 135 minutes are "2 ч 15 мин", 120 are "2 ч", and 0 is a dash.
  const [hours, minutes] = [Math.floor(total / 60), total % 60];
  if (hours && minutes) return `${hours} ч ${minutes} мин`;
  if (hours) return `${hours} ч`;
  return minutes ? `${minutes} мин` : "—";
}

export function probabilityLabel(percent: Measure, fallback = ""): string {
  return percent === null ? fallback : `вероятность ${Math.round(percent)}%`;
}

export function range(low: Measure, high: Measure): string {
  if (low === null) return temperatureText(high);
  // Compared as displayed: 1.6 and 2.4 both round to 2 and give one "+2°".
  if (high === null || Math.round(low) === Math.round(high)) return temperatureText(low);
  return `${temperatureText(low)}…${temperatureText(high)}`;
}

/** Between two clocks, of which one may be missing. */
export function spanLabel(from: string, to: string): string {
  if (from && to) return `${from}–${to}`;
  return from ? `с ${from}` : `до ${to}`;
}

/**
 * A missing end stays empty instead of passing through `timeText`, whose dash would count as a
 * clock in `spanLabel`.
 */
export function rainWindowLabel({ precipitationWindows }: WeatherDay): string {
  const labels = precipitationWindows.map(({ start, end }) =>
    spanLabel(start && timeText(start), end && timeText(end)),
  );
  return labels.join(" · ") || "Осадков нет";
}

/** Goes by the place in the report's list, which starts with the city's today. */
export function dateLabel(date: string, position: number): string {
  if (position < 2) return position ? "Завтра" : "Сегодня";
  // Noon in the device's own zone, which is also the zone it is formatted in, so the weekday is
  // that of the date.
  const noon = new Date(`${date}T12:00:00`);
  if (Number.isNaN(noon.getTime())) return date || "День";
  return noon.toLocaleDateString("ru-RU", { weekday: "short", day: "numeric" });
}
