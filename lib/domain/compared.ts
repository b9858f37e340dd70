// What may be set against what. The running day is never compared: until the evening every city would be far behind.
import { DAY_MS } from "../durations";
import { addMonthsIso, type Period, payrollRange } from "./calendar";
import { addDaysIso } from "./dates";
import { sumOf } from "./money";

interface ComparedPeriods {
  current: Period;
  previous: Period;
}

/**
 * The month's finished days and the same days of the month before. A month that is over is compared whole. Nothing
 * before its first day has ended. `today` is the running day.
 */
export function comparedMonths(month: string, today: string): ComparedPeriods | null {
  const whole = payrollRange(month, "month");
  const yesterday = addDaysIso(today, -1);
  if (yesterday < whole.from) return null;
  const before = payrollRange(addMonthsIso(month, -1), "month");
  if (yesterday >= whole.to) return { current: whole, previous: before };
  const sameDay = `${before.to.slice(0, 8)}${yesterday.slice(8)}`;
  return {
    current: { from: whole.from, to: yesterday },
    previous: { from: before.from, to: sameDay < before.to ? sameDay : before.to },
  };
}

/** `comparedMonths` of any period: one that is no month is set against as many days before it. */
export function comparedPeriods({ from, to }: Period, today: string): ComparedPeriods | null {
  const month = from.slice(0, 7);
  if (from === `${month}-01` && to === payrollRange(month, "month").to) return comparedMonths(month, today);
  const yesterday = addDaysIso(today, -1);
  const last = to < yesterday ? to : yesterday;
  if (last < from) return null;
  const days = Math.round((Date.parse(last) - Date.parse(from)) / DAY_MS) + 1;
  return { current: { from, to: last }, previous: { from: addDaysIso(from, -days), to: addDaysIso(from, -1) } };
}

/** In whole per cent; null where there is nothing to compare with. A loss that shrinks is a rise. */
export function changePct(current: number, previous: number | undefined): number | null {
  return previous ? Math.round(((current - previous) / Math.abs(previous)) * 100) || 0 : null;
}

/** What is set against the plan of several cities: one that has none does not fulfil that of the others. */
export function towardsPlan<City>(
  cities: readonly City[],
  planOf: (city: City) => number,
  takenIn: (city: City) => number,
): number {
  return sumOf(cities, (city) => (planOf(city) > 0 ? takenIn(city) : 0));
}
