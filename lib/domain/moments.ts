import { serverNow } from "../net/server-clock";
import { pluralize } from "../text";
import { parseTimestamp } from "./dates";

/** How a moment is told to a person. `parseTimestamp` makes one of a server's timestamp. */

/** Each unit, how many of the one before it holds, and from which count the next takes over. */
const UNITS = [
  { size: 60, limit: 60, ago: (count: number) => `${count} ${pluralize(count, "минуту", "минуты", "минут")} назад` },
  { size: 60, limit: 24, ago: (count: number) => `${count} ${pluralize(count, "час", "часа", "часов")} назад` },
  { size: 24, limit: 30, ago: (count: number) => `${count} ${pluralize(count, "день", "дня", "дней")} назад` },
  { size: 30, limit: 12, ago: (count: number) => `${count} ${pluralize(count, "месяц", "месяца", "месяцев")} назад` },
  {
    size: 12,
    limit: Number.POSITIVE_INFINITY,
    ago: (count: number) => `${count} ${pluralize(count, "год", "года", "лет")} назад`,
  },
];

/** «только что», «5 минут назад». A moment in the future comes from a clock that is a little ahead: it is now. */
export function relativeTimeRu(moment: Date | null | undefined, now = new Date(serverNow())): string {
  if (!moment) return "";
  let count = Math.round((now.getTime() - moment.getTime()) / 1000);
  if (count < 45) return "только что";
  if (count < 90) return "минуту назад";
  for (const { size, limit, ago } of UNITS) {
    count = Math.round(count / size);
    if (count < limit) return ago(count);
  }
  return "";
}

/** «16 июля 2026 г. в 18:42», by the device's own clock. */
export function exactTsRu(moment: Date | null | undefined): string {
  return (
    moment?.toLocaleString("ru-RU", {
      day: "numeric",
      month: "long",
      year: "numeric",
      hour: "2-digit",
      minute: "2-digit",
    }) ?? ""
  );
}

/** «сегодня 18:42», «14.07 18:42», by the device's own clock. Empty for a stamp that cannot be read. */
export function brWhen(stamp: string | null | undefined, now = new Date(serverNow())): string {
  const moment = parseTimestamp(stamp);
  if (!moment) return "";
  const time = moment.toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" });
  if (moment.toDateString() === now.toDateString()) return `сегодня ${time}`;
  return `${moment.toLocaleDateString("ru-RU", { day: "2-digit", month: "2-digit" })} ${time}`;
}
