/*
 * Sums up a month's days into the figures the screens show, and lays the same days out on a full
 * calendar. Totals take in all the given days, while best and weakest look only at closed days
 * with both exits and takings. The calendar gives each date of the month one state, which
 * `countPast` then counts. Nothing here keeps state or changes the days passed in.
 */
import type { TimeCoverage } from "../../../contracts/analysis";
import { sumCoverage, tidyDecimal } from "../../../lib/domain/analysis";
import { datesOfMonth, decadeOf } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import { averageDay } from "../../../lib/domain/verdicts";
import type { Day, MonthSheet } from "./sheet";

export interface MonthStats {
  takings: number;
  exits: number;
  hours: number;
  pay: number;
  net: number;
  /** Days with exits. */
  activeDays: number;
  /** Days with exits and takings, in order. */
  worked: Day[];
  closed: Day[];
  /** What an average day brings; null before the first has ended. */
  mean: number | null;
  /** Among the closed days; the earliest of equals. */
  best: Day | undefined;
  /**
   * Undefined until three days are closed.
   */
  worst: Day | undefined;
  payPerHour: number | null;
  coverage: TimeCoverage;
  decades: [number, number, number];
}

/**
 * Weighs each day's rate by its hours: 2 hours at 300 and 8 at 400 give 3800 / 10 = 380, not 350.
 * Null when no day has both hours and a rate.
 */
function payPerHourOf(days: readonly Day[]): number | null {
  // A day without a rate must lose its hours as well, or they would pull the average down.
  const timed = days.filter(({ hours, payPerHour }) => hours > 0 && payPerHour !== null);
  const hours = sumOf(timed, (day) => day.hours);
  return hours > 0 ? sumOf(timed, (day) => (day.payPerHour ?? 0) * day.hours) / hours : null;
}

export function statsOf(days: readonly Day[], today: string): MonthStats {
  const worked = days.filter(({ exits, takings }) => exits > 0 && takings > 0);
  const closed = worked.filter(({ isClosed }) => isClosed);
  const takings = sumOf(days, (day) => day.takings);
  const inDecade = (decade: string) =>
    sumOf(
      days.filter(({ date }) => decadeOf(date) === decade),
      (day) => day.takings,
    );
  // `closed` keeps the order of `days`, and the strict comparisons below keep the earlier of
  // equals, so `days` must come by date.
  const [first, ...others] = closed;
  return {
    takings,
    exits: tidyDecimal(sumOf(days, ({ exits }) => exits)),
    hours: tidyDecimal(sumOf(days, ({ hours }) => hours)),
    pay: sumOf(days, ({ pay }) => pay),
    net: sumOf(days, ({ net }) => net ?? 0),
    activeDays: days.filter(({ exits }) => exits > 0).length,
    worked,
    closed,
    mean: averageDay(days, today, (day) => day.takings),
    best: first && others.reduce((kept, day) => (day.takings > kept.takings ? day : kept), first),
    // Of two days the weaker one says nothing yet.
    worst:
      first && others.length > 1
        ? others.reduce((kept, day) => (day.takings < kept.takings ? day : kept), first)
        : undefined,
    payPerHour: payPerHourOf(days),
    coverage: sumCoverage(days),
    decades: [inDecade("1"), inDecade("2"), inDecade("3")],
  };
}

export interface CalendarDay {
  date: string;
  /** Nothing where the month has no row for it: that is no day without exits. */
  day: Day | undefined;
  state: "worked" | "idle" | "unknown" | "ahead" | "excluded";
}

export function calendarOf(
  { month, todayDate }: Pick<MonthSheet, "month" | "todayDate">,
  days: readonly Day[],
  excluded: ReadonlySet<string>,
): CalendarDay[] {
  // Should two rows share a date, the later one stands.
  const byDate = new Map(days.map((day) => [day.date, day]));
  return datesOfMonth(month).map((date) => {
    const day = byDate.get(date);
    // Comes first, so an excluded date hides its row even when it has exits.
    if (excluded.has(date)) return { date, day: undefined, state: "excluded" };
    // Exits are enough here, unlike `worked` in the stats, which also wants takings. Asked before
    // the date, so a later day that already has exits counts as worked.
    if (day && day.exits > 0) return { date, day, state: "worked" };
    // ISO dates compare correctly as text.
    if (date > todayDate) return { date, day, state: "ahead" };
    return { date, day, state: day ? "idle" : "unknown" };
  });
}

/** Past days only: today may still begin. */
export function countPast(calendar: readonly CalendarDay[], state: CalendarDay["state"], today: string): number {
  return calendar.filter((each) => each.state === state && each.date < today).length;
}
