// When something happened, by the device's own clock.

import { addDaysIso, cityDateIso, parseTimestamp } from "../../../lib/domain/dates";
import { serverNow } from "../../../lib/net/server-clock";

/**
 * In seconds, like the differences that relativeTime compares.
 */
const DAY = 86_400;

/**
 * Each limit is exclusive and values round down: 150 seconds give «2 мин назад», 7200 give «2 ч
 * назад». From seven full days on, the date stands instead.
 */
function relativeTime(moment: Date, now: Date): string {
  const seconds = Math.floor((now.getTime() - moment.getTime()) / 1000);
  // A moment slightly ahead of now gives a negative difference and also lands here.
  if (seconds < 45) return "только что";
  if (seconds < 90) return "минуту назад";
  if (seconds < 3600) return `${Math.floor(seconds / 60)} мин назад`;
  if (seconds < DAY) return `${Math.floor(seconds / 3600)} ч назад`;
  if (seconds < 7 * DAY) return `${Math.floor(seconds / DAY)} дн назад`;
  return moment.toLocaleDateString("ru-RU", { day: "numeric", month: "short" });
}

/** «5 мин назад · 18:37» */
export function timeLabel(stamp: string, now = new Date(serverNow())): string {
  // An unreadable stamp gives an empty label instead of an invalid date.
  const moment = parseTimestamp(stamp);
  if (!moment) return "";
  const clock = moment.toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" });
  return `${relativeTime(moment, now)} · ${clock}`;
}

/** «Сегодня», «Вчера», «5 июля» */
export function dayLabel(stamp: string, now = new Date(serverNow())): string {
  const moment = parseTimestamp(stamp);
  if (!moment) return "";
  const [date, today] = [cityDateIso(undefined, moment), cityDateIso(undefined, now)];
  // Calendar dates are compared, not elapsed hours: an event at 23:50 is already «Вчера» at 00:10,
  // though only twenty minutes old.
  if (date === today) return "Сегодня";
  if (date === addDaysIso(today, -1)) return "Вчера";
  return moment.toLocaleDateString("ru-RU", { day: "numeric", month: "long" });
}
