// When a day lets people shoot outdoors.
import type { WeatherDay } from "../../../contracts/weather";
import { cityNow, clockOf, minuteClock, minuteOf } from "./clock";
import { durationText, spanLabel } from "./formats";

export type WeatherTone = "good" | "watch" | "warn" | "danger";

/**
 * Minutes of the day, null where the clock is missing. The duration is empty unless both are known
 * and sunset comes after sunrise.
 */
interface DaylightSpan {
  start: number | null;
  end: number | null;
  label: string;
  duration: string;
}

/**
 * `start` and `end` are numbers for "open_window"; for the other reasons they are null and the
 * duration is 0.
 */
export interface WorkWindow {
  start: number | null;
  end: number | null;
  duration: number;
  label: string;
  tone: WeatherTone;
  reason: "open_window" | "after_sunset" | "low_light" | "no_dry_window";
}

interface Span {
  start: number;
  end: number;
}

/**
 * Shared with the advice, so the "danger" tone and the strong wind advice begin at the same speed.
 */
export const STRONG_WIND_KPH = 30;
const FRESH_WIND_KPH = 22;
const WORKING_HOURS: Span = { start: 9 * 60, end: 21 * 60 };
const SHORTEST_WINDOW = 90;
/** Nobody is on a point sooner than this. */
const MINUTES_TO_GET_READY = 20;

/**
 * 805 in steps of 30 becomes 810, that is 13:25 becomes 13:30; a minute already on a step stays.
 */
const roundUp = (minute: number, step: number) => Math.ceil(minute / step) * step;

/**
 * An unknown risk is watched, not called good, and a missing wind counts as none.
 */
function dayTone({ precipitationRisk: risk, windSpeedMaxKph }: WeatherDay): WeatherTone {
  const wind = windSpeedMaxKph ?? 0;
  if (risk === "high" || wind >= STRONG_WIND_KPH) return "danger";
  if (risk === "medium" || wind >= FRESH_WIND_KPH) return "warn";
  return risk === "low" || risk === "unknown" ? "watch" : "good";
}

export function riskTitle(day: WeatherDay): string {
  const tone = dayTone(day);
  if (tone === "danger") return "высокий риск";
  if (tone === "warn") return "нужен резерв";
  // The "watch" tone covers both a low and an unknown risk, so from here on the risk itself
  // decides.
  if (day.precipitationRisk === "low") return "наблюдаем";
  return day.precipitationRisk === "none" ? "спокойно" : "данные уточняются";
}

export function daylight({ sunrise, sunset }: WeatherDay): DaylightSpan {
  const [start, end] = [minuteOf(sunrise), minuteOf(sunset)];
  const label = start === null && end === null ? "уточняется" : spanLabel(clockOf(sunrise), clockOf(sunset));
  return {
    start,
    end,
    label,
    duration: start !== null && end !== null && end > start ? durationText(end - start) : "",
  };
}

/** An interval that lacks an end or crosses midnight is not cut out. */
function drySpans(whole: Span, day: WeatherDay): Span[] {
  return day.precipitationWindows.reduce(
    (spans, wet) => {
      const [from, to] = [minuteOf(wet.start), minuteOf(wet.end)];
      if (from === null || to === null || to <= from) return spans;
      // Each interval splits a span into what lies before it and what lies after it, and pieces
      // turned empty or inside out are dropped. 09:00–21:00 with rain from 11:00 to 17:00 leaves
      // 09:00–11:00 and 17:00–21:00. Rain wholly outside a span leaves it as it was.
      const pieces = ({ start, end }: Span) => [
        { start, end: Math.min(end, from) },
        { start: Math.max(start, to), end },
      ];
      return spans.flatMap(pieces).filter(({ start, end }) => end > start);
    },
    [whole],
  );
}

/**
 * The tone is "warn" even where the day itself would be "danger".
 */
function noWindow(reason: WorkWindow["reason"], label: string): WorkWindow {
  return { start: null, end: null, duration: 0, label, tone: "warn", reason };
}

/** The longest dry stretch of daylight; today, of what is left of it. */
export function workWindow(day: WeatherDay, currentTime = "", zone = ""): WorkWindow {
  const { start: sunrise, end: sunset } = daylight(day);
  const now = cityNow(zone, currentTime);
  // Null on any day but the city's today, which is then planned whole.
  const minute = now.date === day.date ? now.minute : null;
  if (minute !== null && sunset !== null && minute >= sunset)
    return noWindow("after_sunset", "Световой день закончился");

  // Rounded to the half hour, so the offered start does not move with every minute.
  const soonest = minute === null ? 0 : roundUp(minute + MINUTES_TO_GET_READY, 30);
  const light = {
    start: Math.max(WORKING_HOURS.start, sunrise ?? 0, soonest),
    end: Math.min(WORKING_HOURS.end, sunset ?? WORKING_HOURS.end),
  };
  // Checked before the rain is cut out, so that a short day is put down to the light and not to
  // the weather.
  if (light.end - light.start < SHORTEST_WINDOW) return noWindow("low_light", "Осталось мало дневного света");

  // Spans are rounded inwards to ten minutes, never into rain or darkness, and measured after
  // that, since rounding may take them below the shortest window. Among equally long ones the
  // earliest wins.
  const [best] = drySpans(light, day)
    .map(({ start, end }) => ({ start: roundUp(start, 10), end: end - (end % 10) }))
    .map((span) => ({ ...span, duration: span.end - span.start }))
    .filter(({ duration }) => duration >= SHORTEST_WINDOW)
    .sort((one, other) => other.duration - one.duration || one.start - other.start);
  if (!best) return noWindow("no_dry_window", "Нужна крытая или освещённая точка");
  const label = spanLabel(minuteClock(best.start), minuteClock(best.end));
  return { ...best, label, tone: dayTone(day), reason: "open_window" };
}

export function nextRainHint(day: WeatherDay, zone: string, fallbackTime: string): string {
  const { date, minute } = cityNow(zone, fallbackTime);
  if (date !== day.date || minute === null) return "";
  // Rain that has already begun gives a wait of zero or less and drops out, as does a window
  // without a start, counted from midnight. At 14:45, rain at 17:00 is 135 minutes away.
  const waits = day.precipitationWindows.map(({ start }) => (minuteOf(start) ?? 0) - minute).filter((wait) => wait > 0);
  return waits.length ? `Дождь через ${durationText(Math.min(...waits))}` : "";
}
