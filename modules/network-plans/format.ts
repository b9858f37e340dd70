import { cityWallClock, formatBusinessDate, formatDayOfMonth, isIsoDate } from "../../lib/domain/dates";
import { formatMinor } from "../../lib/domain/money";

const count = new Intl.NumberFormat("ru-RU", { maximumFractionDigits: 1 });

/** Kopecks only where there are any: «1 500 ₽», «1 500,50 ₽». Nothing known is a dash. */
export function money(minor: number | null | undefined, currency: string): string {
  if (minor === null || minor === undefined) return "—";
  try {
    return formatMinor(minor, currency);
  } catch {
    return `${formatCount(minor / 100)}\u00a0${currency}`;
  }
}

export function formatCount(value: number | null | undefined): string {
  if (value === null || value === undefined) return "—";
  return count.format(value);
}

/** «5 марта». */
export function dateText(date: string, isLong = false): string {
  if (!isIsoDate(date)) return isLong ? "дата неизвестна" : "Дата неизвестна";
  return isLong ? formatBusinessDate(date) : formatDayOfMonth(date);
}

/** "18:41" on the viewer's own clock, or on the clock of a zone. */
export function clockText(moment: string | number | undefined, zone?: string): string {
  const date = new Date(moment ?? Number.NaN);
  if (Number.isNaN(date.getTime())) return "—";
  try {
    return cityWallClock(zone, date).time;
  } catch {
    return "—";
  }
}
