// Where a period is likely to end. Every forecast of a city's money is this one, so that no two screens foresee another month.
import { datesOfMonth, type Period, weekdayIndex } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import { businessDate } from "../workday/days";
import { turnoverOn } from "./periods";

/** Eight of the same weekday make a usual one, as on Home. */
export const SAMPLED_DAYS = 8 * 7;

type AmountOn = (date: string) => number;

/**
 * What a weekday usually brings by the finished days since the city began, idle ones included. One that it has not lived
 * through yet is like its other days. Nothing until its first day has ended.
 */
function usualDay(today: string, amountOn: AmountOn): AmountOn | undefined {
  const past = Array.from({ length: SAMPLED_DAYS }, (_, place) => addDaysIso(today, place - SAMPLED_DAYS));
  const days = past.map((date) => ({ weekday: weekdayIndex(date), amount: amountOn(date) }));
  const first = days.findIndex(({ amount }) => amount !== 0);
  if (first < 0) return undefined;
  const lived = days.slice(first);
  return (date) => {
    const same = lived.filter(({ weekday }) => weekday === weekdayIndex(date));
    const counted = same.length ? same : lived;
    return sumOf(counted, ({ amount }) => amount) / counted.length;
  };
}

/**
 * What the running month or decade will have brought, of which `taken` is there by now. The running day counts as a usual
 * one unless it is better already: else every forecast would fall in the morning and rise until the night. Any other
 * period, and an archived city's, ends with what it has. Null where nothing is known to go by.
 */
export function forecastOf(city: City, { from, to }: Period, taken: number, amountOn: AmountOn): number | null {
  const today = businessDate(city);
  if (city.isArchived || today < from || to < today) return taken;
  const usualOn = usualDay(today, amountOn);
  if (!usualOn) return null;
  const ahead = datesOfMonth(today.slice(0, 7)).filter((date) => today < date && date <= to);
  return Math.round(taken + Math.max(0, usualOn(today) - amountOn(today)) + sumOf(ahead, usualOn));
}

export function turnoverForecast(city: City, period: Period, taken: number): number | null {
  return forecastOf(city, period, taken, (date) => turnoverOn(city, date));
}
