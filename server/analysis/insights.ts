// What the days of a month do not say by themselves: its goal, its checks, the city's records and the month before.

import type { AnalysisInsights, ComparedPeriod } from "../../contracts/analysis";
import { sumCoverage } from "../../lib/domain/analysis";
import { addMonthsIso, datesOfMonth, type Period, payrollRange } from "../../lib/domain/calendar";
import { comparedMonths } from "../../lib/domain/compared";
import { formatNumber, sumOf } from "../../lib/domain/money";
import { unitsPerRouble } from "../../lib/domain/usual-money";
import { neededPerDay, paceOf, planReached } from "../../lib/domain/verdicts";
import { groupedBy } from "../../lib/grouped";
import type { City } from "../ground/world";
import { seededDates } from "../seed/history";
import { dayPlansIn } from "../summary/day-plans";
import { turnoverForecast } from "../summary/forecast";
import { sameDaysIn, turnoverOn, workBetween } from "../summary/periods";
import { plansOf } from "../summary/targets";
import { businessDate } from "../workday/days";
import { cityMonth } from "./city-month";
import { ratio } from "./sheets";
import { workedDays } from "./shifts";

const YEAR_MONTHS = 12;
/** Where one size of check ends and the next begins, in roubles. */
const CHECK_SIZES = [500, 750, 1000, 1500, 3000];

/**
 * The goal is the sum of the day plans, and what else dayPlansIn returns goes out unchanged
 * through the rest spread. Dates are ISO strings, so plain comparison puts them in calendar order.
 */
function goalOf(city: City, month: string): AnalysisInsights["monthGoal"] {
  const [dates, today, whole] = [datesOfMonth(month), businessDate(city), payrollRange(month, "month")];
  const { total: goal, ...plans } = dayPlansIn(city, whole);
  const turnoverIn = (days: readonly string[]) => sumOf(days, (date) => turnoverOn(city, date));
  const done = turnoverIn(dates);
  // Today counts as a day left, while byYesterday stops before it, so today's takings are not set
  // against a day still to be worked. On the 12th of a 30-day month 19 days are left; a past month
  // leaves 0 and a future one all its days.
  const daysLeft = dates.filter((date) => date >= today).length;
  return {
    goal,
    done,
    pct: planReached(done, goal) ?? 0,
    target: plansOf(city, month).target,
    needPerDay: neededPerDay({
      plan: goal,
      byYesterday: turnoverIn(dates.filter((date) => date < today)),
      forecast: turnoverForecast(city, whole, done),
      daysLeft,
    }),
    daysLeft,
    ...plans,
  };
}

function sizesOf({ currencyCode }: City, amounts: readonly number[]): Omit<AnalysisInsights["checks"], "consistency"> {
  const bounds = CHECK_SIZES.map((size) => size * unitsPerRouble(currencyCode));
  // The leading 0 shifts the list by one, so bounds[place] is the upper edge: with rates of 1,
  // place 1 runs from 500 to 750. The last place has no bound and becomes open-ended. The lower
  // edge belongs to the bucket, so a check of exactly 750 falls into 750–1000.
  const buckets = [0, ...bounds].map((from, place) => {
    const to = bounds[place] ?? Number.POSITIVE_INFINITY;
    const own = amounts.filter((amount) => from <= amount && amount < to);
    const range = from ? `${formatNumber(from)}–${formatNumber(to)}` : `< ${formatNumber(to)}`;
    const label = Number.isFinite(to) ? range : `≥ ${formatNumber(from)}`;
    return { label, n: own.length, sum: sumOf(own, (amount) => amount) };
  });
  // Sorting goes to a copy, because the amounts are the caller's list, and needs the numeric
  // comparator, as the default one compares text. An even count takes the upper middle value: 400,
  // 600, 900 and 2000 give index 2, so 900. No checks give null.
  const sorted = amounts.toSorted((a, b) => a - b);
  return {
    buckets,
    count: amounts.length,
    median: sorted[Math.floor(sorted.length / 2)] ?? null,
    avg: ratio(
      sumOf(amounts, (amount) => amount),
      amounts.length,
    ),
  };
}

/**
 * The bar starts at 0 and must be beaten, so an empty list or one without takings gives null, and
 * of equal items the earlier one stays.
 */
function highest<Item extends { rev: number }>(items: readonly Item[]): Item | null {
  return items.reduce<Item | null>((best, item) => (item.rev > (best?.rev ?? 0) ? item : best), null);
}

function historyOf(city: City, month: string): Pick<AnalysisInsights, "records" | "year"> {
  const [from = ""] = seededDates(city);
  const today = businessDate(city);
  // A day is finished once it is closed and behind the business date. Today therefore sets no
  // record, even when already closed, but its takings do count in the year.
  const days = workBetween(city, { from, to: today }).map(({ date, isClosed, ofShifts }) => ({
    date,
    rev: ofShifts.baseSum,
    isFinished: isClosed && date < today,
  }));
  const byMonth = (counted: typeof days) =>
    [...groupedBy(counted, ({ date }) => date.slice(0, 7))].map(([ofMonth, own]) => ({
      month: ofMonth,
      rev: sumOf(own, ({ rev }) => rev),
    }));
  const finished = days.filter(({ isFinished }) => isFinished);
  const best = highest(finished);
  // Both ends of the window are included, hence 1 - 12 = -11: for 2025-03 it opens at 2024-04,
  // which makes twelve months.
  const firstOfYear = addMonthsIso(month, 1 - YEAR_MONTHS);
  return {
    records: { bestDay: best && { date: best.date, rev: best.rev }, bestMonth: highest(byMonth(finished)) },
    year: byMonth(days).filter((each) => firstOfYear <= each.month && each.month <= month),
  };
}

/**
 * Exits here are the number of shift records, and the period's own bounds travel along in the
 * result.
 */
function compared(city: City, period: Period): ComparedPeriod {
  const shifts = workedDays(city, period).flatMap((day) => day.shifts);
  const revenue = sumOf(shifts, (shift) => shift.revenue);
  return { ...period, revenue, exits: shifts.length, timeCoverage: sumCoverage(shifts) };
}

/**
 * The previous period is worked out first: without a shift in it there is nothing to compare with,
 * and the current one need not be computed.
 */
function comparisonOf(city: City, month: string): AnalysisInsights["comparison"] {
  const periods = comparedMonths(month, businessDate(city));
  if (!periods) return null;
  const previous = compared(city, periods.previous);
  if (!previous.exits) return null;
  // The current period is partial when it ends before the month's full range does.
  const isPartial = periods.current.to < payrollRange(month, "month").to;
  return { current: compared(city, periods.current), previous, isPartial };
}

export function monthInsights(city: City, month: string): AnalysisInsights {
  const { checks, consistency } = cityMonth(city, month);
  return {
    ok: true,
    city: city.code,
    month,
    currencyCode: city.currencyCode,
    trendPct: paceOf([sameDaysIn(city, month)]),
    monthGoal: goalOf(city, month),
    checks: { consistency, ...sizesOf(city, checks) },
    ...historyOf(city, month),
    comparison: comparisonOf(city, month),
  };
}
