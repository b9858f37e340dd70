// What a city has usually collected by a time of its day. Pace, forecast and every verdict stand on this one curve.
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { oncePerRecord } from "../../lib/once";
import type { City } from "../ground/world";
import { turnoverOn } from "../summary/periods";
import { businessDate, businessMinute, cityTime, openedDay, peekDay } from "../workday/days";
import { activeChecks, type Day } from "../workday/records";

const DAY_MINUTES = 24 * 60;
export const SAMPLE_TARGET = 8;

/** Which days count as comparable: the same weekdays or all, of this month or of so many calendar days. */
export interface History {
  mode: "weekday" | "all";
  period: "month" | "30" | "60" | "90";
}

export const USUAL_HISTORY: History = { mode: "weekday", period: "60" };

export interface UsualTakings {
  /** The closed days that it is the mean of, newest first. Without any, every amount is 0. */
  sampleDates: string[];
  /** By the end of this minute of the business day. Not rounded. Add-on sales are taken to come as the checks do. */
  by(minute: number): number;
  final: number;
  /** The minute of the samples' last check. */
  lastMinute: number;
}

/** The sum of a day's checks by the end of each minute. */
type Curve = Float64Array;

/** Of closed days that nobody has opened; null where there was no check. Only opening can change one. */
const keptCurves = oncePerRecord((_city: City) => new Map<string, Curve | null>());

/** How far the date has come in its city: the last minute for a past one, -1 for one that has not begun. */
export function minuteReached(city: City, date: string): number {
  const running = businessDate(city);
  if (date === running) return businessMinute(cityTime(city.world, city));
  return date < running ? DAY_MINUTES - 1 : -1;
}

function curveOf(day: Day): Curve | null {
  const checks = activeChecks(day);
  if (!checks.length) return null;
  const taken = new Float64Array(DAY_MINUTES);
  for (const { time, amount } of checks) {
    const minute = businessMinute(time);
    taken[minute] = (taken[minute] ?? 0) + amount;
  }
  let sum = 0;
  return taken.map((amount) => (sum += amount));
}

function closedCurve(city: City, date: string): Curve | null {
  const kept = openedDay(city, date) ? undefined : keptCurves(city).get(date);
  if (kept !== undefined) return kept;
  const day = peekDay(city, date);
  if (!day.closedWith) return null;
  const curve = curveOf(day);
  keptCurves(city).set(date, curve);
  return curve;
}

function partOf(curve: Curve, minute: number): number {
  return (curve[minute] ?? 0) / (curve[DAY_MINUTES - 1] || 1);
}

/** How much of the date's takings had come by the end of this minute, from 0 to 1. Without checks that is not known: 0. */
export function partBy(city: City, date: string, minute: number): number {
  if (minute >= DAY_MINUTES - 1) return 1;
  const curve = closedCurve(city, date) ?? curveOf(peekDay(city, date));
  return curve ? partOf(curve, minute) : 0;
}

export function takingsBy(city: City, date: string, minute: number): number {
  return Math.round(turnoverOn(city, date) * partBy(city, date, minute));
}

export function usualTakings(city: City, date: string, { mode, period }: History = USUAL_HISTORY): UsualTakings {
  const first = period === "month" ? `${date.slice(0, 7)}-01` : addDaysIso(date, -Number(period));
  const step = mode === "weekday" ? -7 : -1;
  const samples = new Map<string, { curve: Curve; turnover: number }>();
  for (
    let past = addDaysIso(date, step);
    past >= first && samples.size < SAMPLE_TARGET;
    past = addDaysIso(past, step)
  ) {
    const curve = closedCurve(city, past);
    if (curve) samples.set(past, { curve, turnover: turnoverOn(city, past) });
  }
  const days = [...samples.values()];
  const by = (minute: number) =>
    sumOf(days, ({ curve, turnover }) => turnover * partOf(curve, minute)) / (days.length || 1);
  return {
    sampleDates: [...samples.keys()],
    by,
    final: by(DAY_MINUTES - 1),
    lastMinute: Math.max(0, ...days.map(({ curve }) => curve.indexOf(curve[DAY_MINUTES - 1] ?? 0))),
  };
}
