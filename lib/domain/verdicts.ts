// What every screen says of a day, a decade or a month: whether its plan is reached, its pace, what it still needs, and an
// average day. A screen that reckons one of these by itself contradicts the next one.
import type { SameDays } from "../../contracts/analysis";
import type { Period } from "./calendar";
import { changePct, comparedMonths } from "./compared";
import { sumOf } from "./money";
import { planPercent } from "./plan-percent";

/** How much of its plan a day, a decade or a month has reached, in whole per cent. Add-on sales count. Null without a plan. */
export function planReached(turnover: number, plan: number): number | null {
  return plan > 0 ? planPercent(turnover, plan) : null;
}

/** What a pace is made of. */
export function sameDaysOf(month: string, today: string, takenIn: (period: Period) => number): SameDays {
  const periods = comparedMonths(month, today);
  return { currentSame: periods ? takenIn(periods.current) : 0, prevSame: periods ? takenIn(periods.previous) : 0 };
}

/** «Темп», in whole per cent: of one city or of several, whose sums are compared. Null where there is nothing to compare with. */
export function paceOf(cities: readonly SameDays[]): number | null {
  return changePct(
    sumOf(cities, (city) => city.currentSame),
    sumOf(cities, (city) => city.prevSame),
  );
}

interface Course {
  plan: number;
  /** The turnover up to yesterday. The running day is one of those that are left. */
  byYesterday: number;
  /** Null where nothing is known to go by. */
  forecast: number | null;
  /** With the running one. */
  daysLeft: number;
}

/** What each day that is left must bring. Null where the forecast reaches the plan anyway, and where no day is left. */
export function neededPerDay({ plan, byYesterday, forecast, daysLeft }: Course): number | null {
  if (plan <= 0 || daysLeft <= 0 || (forecast !== null && forecast >= plan)) return null;
  return Math.ceil((plan - byYesterday) / daysLeft);
}

/**
 * What an average day brings, of the finished ones with a turnover: until its evening the running one would be a weak day.
 * `amountOf` gives another figure of the same days. Null before the first has ended.
 */
export function averageDay<Day extends { date: string }>(
  days: readonly Day[],
  today: string,
  turnoverOf: (day: Day) => number,
  amountOf = turnoverOf,
): number | null {
  const finished = days.filter(({ date }) => date < today);
  const worked = finished.filter((day) => turnoverOf(day) > 0).length;
  return worked > 0 ? Math.round(sumOf(finished, amountOf) / worked) : null;
}
