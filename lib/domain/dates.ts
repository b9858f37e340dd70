/**
 * Calendar dates are "YYYY-MM-DD" texts. A zone is an IANA name; without one the device's own applies. Without a moment it
 * is now, by the server's clock: that of a device may be a day off, and would open another day's takings.
 */
import { MINUTE_MS } from "../durations";
import { serverNow } from "../net/server-clock";
import { forTheSame } from "../once";

/** A city's working day runs from this hour until the same hour of the next morning. */
export const BUSINESS_DAY_START_HOUR = 8;

const ISO_DATE = /^\d{4}-\d{2}-\d{2}$/;

const FORMATS = {
  wallClock: {
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: "h23",
  },
  short: { day: "2-digit", month: "short" },
  long: { day: "numeric", month: "long", year: "numeric" },
  weekday: { weekday: "short" },
  dayOfMonth: { day: "numeric", month: "long" },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

// Making a formatter costs far more than using one, and every card asks for the city's time at every paint.
const formatters = new Map<string, Intl.DateTimeFormat>();

const now = () => new Date(serverNow());

function formatter(format: keyof typeof FORMATS, zone: string | undefined): Intl.DateTimeFormat {
  const key = `${format} ${zone}`;
  const known =
    formatters.get(key) ?? new Intl.DateTimeFormat("ru-RU", { ...FORMATS[format], timeZone: zone || undefined });
  formatters.set(key, known);
  return known;
}

export function isIsoDate(text: string | null | undefined): text is string {
  return ISO_DATE.test(text ?? "");
}

/** "2026-07-14T09:05:…". Younger browsers know a zone's clock without the tables of a language, which are slow to read. */
function quickWallClock(zone: string, moment: Date): string | undefined {
  try {
    return globalThis.Temporal?.Instant.fromEpochMilliseconds(moment.getTime()).toZonedDateTimeISO(zone).toString();
  } catch {
    return undefined;
  }
}

/** What a calendar and a clock on the wall show in the zone: "2026-07-14" and "09:05". An unknown zone throws. */
export function cityWallClock(zone?: string, moment = now()): Readonly<{ date: string; time: string }> {
  return wallClockAt(zone, Math.floor(moment.getTime() / MINUTE_MS));
}

/** A screen asks for its business date at every turn. */
const wallClockAt = forTheSame((zone: string | undefined, minutes: number) => {
  const moment = new Date(minutes * MINUTE_MS);
  const quick = zone && quickWallClock(zone, moment);
  if (quick) return { date: quick.slice(0, 10), time: quick.slice(11, 16) };
  const parts = formatter("wallClock", zone).formatToParts(moment);
  const { year, month, day, hour, minute } = Object.fromEntries(parts.map((part) => [part.type, part.value]));
  return { date: `${year}-${month}-${day}`, time: `${hour}:${minute}` };
});

export function cityDateIso(zone?: string, moment = now()): string {
  return cityWallClock(zone, moment).date;
}

export function cityHour(zone?: string, moment = now()): number {
  return Number.parseInt(cityWallClock(zone, moment).time, 10);
}

/** The business date: the night until 08:00 still belongs to the day before. */
export function cityOperationalDateIso(zone?: string, moment = now()): string {
  const { date, time } = cityWallClock(zone, moment);
  return Number.parseInt(time, 10) < BUSINESS_DAY_START_HOUR ? addDaysIso(date, -1) : date;
}

/** Counts on the UTC calendar, which has no summer time. Throws for a text that is no date. */
export function addDaysIso(date: string, days: number): string {
  const moment = new Date(`${date}T00:00:00Z`);
  moment.setUTCDate(moment.getUTCDate() + days);
  return moment.toISOString().slice(0, 10);
}

function formatCalendarDate(format: "short" | "long" | "dayOfMonth", date: string | null | undefined): string {
  const midnight = Date.parse(`${date?.slice(0, 10)}T00:00:00Z`);
  return Number.isNaN(midnight) ? "—" : formatter(format, "UTC").format(midnight);
}

/** "05 мая", "01 янв." */
export function formatShortDate(date: string | null | undefined): string {
  return formatCalendarDate("short", date);
}

/** "5 мая 2024 г." */
export function formatBusinessDate(date: string | null | undefined): string {
  return formatCalendarDate("long", date);
}

/** "5 мая" */
export function formatDayOfMonth(date: string | null | undefined): string {
  return formatCalendarDate("dayOfMonth", date);
}

/** "13 и 14 мая", of one month's dates. */
export function formatDaysOfMonth(dates: readonly string[]): string {
  const days = dates.slice(0, -1).map((date) => Number(date.slice(8)));
  return [days.join(", "), formatDayOfMonth(dates.at(-1))].filter(Boolean).join(" и ");
}

/** The moment of a server's timestamp, or null. The server writes UTC and often does not say so. */
export function parseTimestamp(stamp: string | null | undefined): Date | null {
  if (!stamp) return null;
  const namesItsZone = /z|[+-]\d{2}:?\d{2}$/i.test(stamp);
  const moment = new Date(namesItsZone ? stamp : `${stamp.replace(" ", "T")}Z`);
  return Number.isNaN(moment.getTime()) ? null : moment;
}

/** "14.07.26": a bare date as it stands, a timestamp as its day in the zone, anything else as nothing. */
export function fmtLeadDate(stamp: string | null | undefined, zone?: string): string {
  const dotted = (date: string) => date.slice(2).split("-").reverse().join(".");
  if (stamp && ISO_DATE.test(stamp)) return dotted(stamp);
  const moment = parseTimestamp(stamp);
  return moment ? dotted(cityDateIso(zone, moment)) : "";
}

/** The moment, in milliseconds, at which the zone's clocks show this date and "HH:MM"; NaN when they are unreadable. */
export function cityWallClockToMs(date: string, time: string, zone?: string): number {
  const readAsUtc = (clock: { date: string; time: string }) => Date.parse(`${clock.date}T${clock.time}:00Z`);
  const wanted = readAsUtc({ date, time });
  if (Number.isNaN(wanted)) return wanted;
  const offsetAt = (moment: number) => readAsUtc(cityWallClock(zone, new Date(moment))) - moment;
  // The first guess can lie on the other side of a change to summer time.
  return wanted - offsetAt(wanted - offsetAt(wanted));
}

/** A day that the calendar really has: no 30th of February. */
export function isCalendarDate(text: string): boolean {
  return isIsoDate(text) && !Number.isNaN(Date.parse(text)) && addDaysIso(text, 0) === text;
}

/** «26.12.2026». */
export function dottedDate(date: string): string {
  return date.split("-").reverse().join(".");
}

/** "17.07 14:30", of a moment that is written by its own city's clock. */
export function dayAndTime(moment: string): string {
  return `${moment.slice(8, 10)}.${moment.slice(5, 7)} ${moment.slice(11, 16)}`;
}

/** "14.07 вт". */
export function formatDayShort(iso: string | null | undefined): string {
  if (!iso) return "—";
  const midnight = Date.parse(`${iso}T00:00:00Z`);
  if (Number.isNaN(midnight)) return iso;
  return `${iso.slice(8)}.${iso.slice(5, 7)} ${formatter("weekday", "UTC").format(midnight)}`;
}

declare global {
  var Temporal:
    | { Instant: { fromEpochMilliseconds(ms: number): { toZonedDateTimeISO(zone: string): object } } }
    | undefined;
}
