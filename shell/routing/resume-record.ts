import type { CityRecord } from "../../contracts/city";
import { cityFacts } from "../../lib/domain/city";
import { cityOperationalDateIso, isCalendarDate } from "../../lib/domain/dates";
import { DAY_MS } from "../../lib/durations";
import { onServerClock } from "../../lib/net/server-clock";
import { asRecord, asText, parseJson } from "../../lib/parse";

/** Where a person left the app. It holds no edits: those belong to the workday's drafts. */
export interface UiResumeRecord {
  schema: 1;
  at: number;
  /** The profile key: another person, or other rights, start afresh. */
  actor: string;
  route: string;
  city: string;
  date: string;
  top: number;
}

export const RESUME_KEY = "tarkel-ops:ui-resume:v1";
export const MAX_TOP = 1_000_000;
const MAX_AGE_MS = DAY_MS;
const MAX_LENGTH = 16_384;

function isWithin(value: unknown, lowest: number, highest: number): value is number {
  return typeof value === "number" && value >= lowest && value <= highest;
}

/** The stored record if it is this person's, recent and whole, with the date that should open now. */
export function readResumeRecord(
  text: string | null,
  { actor, cities, now }: { actor: string; cities: readonly CityRecord[]; now: number },
): UiResumeRecord | null {
  if (!text || text.length > MAX_LENGTH) return null;
  const stored = asRecord(parseJson(text));
  const { at, top } = stored;
  const city = cities.find(({ code }) => code === stored.city)?.code;
  const date = asText(stored.date);
  if (stored.schema !== 1 || stored.actor !== actor || !city || !isCalendarDate(date)) return null;
  if (!isWithin(at, now - MAX_AGE_MS, now) || !isWithin(top, 0, MAX_TOP)) return null;

  // Who left on the running day wants the running day: otherwise the morning's takings would go into yesterday.
  const runningDay = (moment: number) =>
    cityOperationalDateIso(cityFacts(cities, city).timezone, new Date(onServerClock(moment)));
  const opens = date === runningDay(at) ? runningDay(now) : date;
  return { schema: 1, at, actor, route: asText(stored.route), city, date: opens, top };
}
