// When something was changed, by the clock of the city that it belongs to.
import { DAY_MS } from "../../durations";
import { cityWallClock, formatBusinessDate } from "../dates";
import { relativeTimeRu } from "../moments";

/** How many midnights of the city, or of the reader, ago. */
function daysAgo(date: string, zone?: string): number {
  return Math.round((Date.parse(cityWallClock(zone).date) - Date.parse(date)) / DAY_MS);
}

/** Whoever reads it by another clock than the city's is told whose it is: «13:14 в городе». */
export function inCityTime(text: string, moment: Date, zone: string): string {
  const [city, reader] = [cityWallClock(zone, moment), cityWallClock(undefined, moment)];
  return city.time === reader.time && city.date === reader.date ? text : `${text} в городе`;
}

/** «09:14», «вчера 23:50», «05.07 12:30». */
function clockLabel(moment: Date | null, zone: string): string {
  if (!moment) return "";
  const { date, time } = cityWallClock(zone, moment);
  const distance = daysAgo(date, zone);
  const day = distance === 0 ? "" : distance === 1 ? "вчера " : `${date.slice(8)}.${date.slice(5, 7)} `;
  return inCityTime(day + time, moment, zone);
}

/** «58 минут назад · 09:14». */
export function feedTime(moment: Date | null, zone: string): string {
  return [relativeTimeRu(moment), clockLabel(moment, zone)].filter(Boolean).join(" · ");
}

/** «5 июля 2026 г., 12:30». */
export function exactCityTime(moment: Date | null, zone: string): string {
  if (!moment) return "";
  const { date, time } = cityWallClock(zone, moment);
  return inCityTime(`${formatBusinessDate(date)}, ${time}`, moment, zone);
}

/** The head over a day's changes, by the reader's clock. */
export function dayLabel(moment: Date | null): string {
  if (!moment) return "Без даты";
  const { date } = cityWallClock(undefined, moment);
  const distance = daysAgo(date);
  if (distance === 0) return "Сегодня";
  if (distance === 1) return "Вчера";
  const isThisYear = date.slice(0, 4) === cityWallClock().date.slice(0, 4);
  return isThisYear ? formatBusinessDate(date).replace(/ \d{4} г\.$/, "") : formatBusinessDate(date);
}
