// The weather's rules count in minutes of the city's day.
import { twoDigits } from "../../text";
import { cityWallClock } from "../dates";

interface CityMoment {
  date: string;
  minute: number | null;
}

/** "14:30" of a local date and time; empty when it has no clock. */
export function clockOf(time: string): string {
  return /T(\d{2}:\d{2})/.exec(time)?.[1] ?? "";
}

export function minuteOf(time: string): number | null {
  const clock = clockOf(time);
  return clock ? Number(clock.slice(0, 2)) * 60 + Number(clock.slice(3)) : null;
}

export function minuteClock(minute: number): string {
  return `${twoDigits(Math.floor(minute / 60))}:${twoDigits(minute % 60)}`;
}

/** Without a zone the device's applies. A zone that the device does not know leaves the report's own time. */
export function cityNow(zone: string, fallback = "", moment?: Date): CityMoment {
  try {
    const { date, time } = cityWallClock(zone, moment);
    return { date, minute: minuteOf(`T${time}`) };
  } catch {
    return { date: fallback.slice(0, 10), minute: minuteOf(fallback) };
  }
}

/** The workday shows the weather now, whichever day is selected, and never by the device's own zone. */
export function workdayWeatherDates(
  _selectedDate: string,
  zone: string,
): { calendarDate: string; forecastDate: string } {
  const date = zone && cityNow(zone).date;
  return { calendarDate: date, forecastDate: date };
}
