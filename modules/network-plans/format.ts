import { isIsoDate } from "../../lib/domain/dates";
import { formatMinor } from "../../lib/domain/money";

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
  return value.toLocaleString("ru-RU", { maximumFractionDigits: 1 });
}

/** «5 марта». */
export function dateText(date: string, isLong = false): string {
  if (!isIsoDate(date)) return isLong ? "дата неизвестна" : "Дата неизвестна";
  const format: Intl.DateTimeFormatOptions = { day: "numeric", month: "long", ...(isLong && { year: "numeric" }) };
  return new Date(`${date}T12:00:00`).toLocaleDateString("ru-RU", format);
}

/** "18:41" on the viewer's own clock, or on the clock of a zone. */
export function clockText(moment: string | number | undefined, zone?: string): string {
  const date = new Date(moment ?? Number.NaN);
  if (Number.isNaN(date.getTime())) return "—";
  try {
    return date.toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit", timeZone: zone });
  } catch {
    return "—";
  }
}
