// When something was changed, by the clock of the city that it belongs to.
import { cityWallClock, formatBusinessDate } from "../dates";
import { relativeTimeRu } from "../moments";

const DAY_MS = 86_400_000;

/** How many midnights of the city ago. */
function daysAgo(date: string, zone: string): number {
  return Math.round((Date.parse(cityWallClock(zone).date) - Date.parse(date)) / DAY_MS);
}

/** «09:14», «вчера 23:50», «05.07 12:30». */
function clockLabel(moment: Date | null, zone: string): string {
  if (!moment) return "";
  const { date, time } = cityWallClock(zone, moment);
  const distance = daysAgo(date, zone);
  if (distance === 0) return time;
  return distance === 1 ? `вчера ${time}` : `${date.slice(8)}.${date.slice(5, 7)} ${time}`;
}

/** «58 минут назад · 09:14». */
export function feedTime(moment: Date | null, zone: string): string {
  return [relativeTimeRu(moment), clockLabel(moment, zone)].filter(Boolean).join(" · ");
}

/** «5 июля 2026 г., 12:30». */
export function exactCityTime(moment: Date | null, zone: string): string {
  if (!moment) return "";
  const { date, time } = cityWallClock(zone, moment);
  return `${formatBusinessDate(date)}, ${time}`;
}

/** The head over a day's changes. */
export function dayLabel(moment: Date | null, zone: string): string {
  if (!moment) return "Без даты";
  const { date } = cityWallClock(zone, moment);
  const distance = daysAgo(date, zone);
  if (distance === 0) return "Сегодня";
  if (distance === 1) return "Вчера";
  const isThisYear = date.slice(0, 4) === cityWallClock(zone).date.slice(0, 4);
  return isThisYear ? formatBusinessDate(date).replace(/ \d{4} г\.$/, "") : formatBusinessDate(date);
}
