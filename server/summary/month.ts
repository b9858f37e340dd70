/*
 * Builds two replies for one city: a month's table with its totals, and the progress of obzvon
 * against revenue for today and for the current month. Each call works its figures out anew from
 * the day records, through the helpers of `./periods`, and stores nothing here. The city's
 * business date decides what counts as today in both.
 */
import type { ObzvonPeriod, ObzvonProgress, SummaryDay, SummaryMonthPayload } from "../../contracts/summary";
import { datesOfMonth, monthLabelRu, type Period, payrollRange } from "../../lib/domain/calendar";
import { CODE_TO_LEVEL } from "../../lib/domain/levels";
import { sumOf } from "../../lib/domain/money";
import { readMonth } from "../ground/fields";
import type { City } from "../ground/world";
import { businessDate, dayOf } from "../workday/days";
import { financeOf } from "../workday/finance";
import { liveShifts } from "../workday/records";
import { averageOf, isWithin, sumsOf, workBetween, workOn } from "./periods";

/** Without a month, the one of the city's business date. */
export function askedMonth(city: City, month: unknown): string {
  return month ? readMonth(month) : businessDate(city).slice(0, 7);
}

/**
 * A code that `CODE_TO_LEVEL` doesn't list is counted under itself, so the level counts still add
 * up to `exits`.
 */
function staffOn(city: City, date: string): SummaryMonthPayload["today"] {
  const shifts = liveShifts(dayOf(city, date));
  const levels: Record<string, number> = {};
  for (const { fields } of shifts) {
    const level = CODE_TO_LEVEL[fields.level_code] ?? fields.level_code;
    levels[level] = (levels[level] ?? 0) + 1;
  }
  return { exits: shifts.length, levels };
}

export function monthSummary(city: City, month: string): SummaryMonthPayload {
  const todayDate = businessDate(city);
  const today = staffOn(city, todayDate);
  const days = datesOfMonth(month).map((date): SummaryDay => {
    const work = workOn(city, date);
    return { ...financeOf(work), comment: work.comment };
  });
  // Filters the rows already built for the table, so a decade's total can't differ from the days
  // shown above it.
  const decade = (number: string) => {
    const period = payrollRange(month, number);
    return sumsOf(days.filter(({ date }) => isWithin(period, date))).total;
  };
  const { total, activeDayCount } = sumsOf(days);
  return {
    ok: true,
    city: city.code,
    month,
    monthLabel: monthLabelRu(month),
    todayDate,
    activeDayCount,
    today,
    days,
    totals: {
      total,
      decade1: decade("1"),
      decade2: decade("2"),
      decade3: decade("3"),
      average: averageOf(days, todayDate),
    },
  };
}

/**
 * `percent` is rounded to one decimal: a revenue of 1000 against an obzvon of 3000 gives 333.3,
 * rounded to 333, then 33.3. Without any obzvon it is 0, which avoids a division by zero. It may
 * pass 100, while `remaining` stops at 0.
 */
function obzvonBetween(city: City, period: Period): ObzvonPeriod {
  const days = workBetween(city, period);
  const obzvon = sumOf(days, (day) => day.obzvon);
  const revenue = sumOf(days, ({ ofShifts }) => ofShifts.baseSum);
  const percent = obzvon ? Math.round((revenue * 1000) / obzvon) / 10 : 0;
  return { obzvon, revenue, remaining: Math.max(0, obzvon - revenue), percent };
}

export function obzvonProgress(city: City): ObzvonProgress {
  const date = businessDate(city);
  return {
    ok: true,
    city: city.code,
    today: obzvonBetween(city, { from: date, to: date }),
    month: obzvonBetween(city, payrollRange(date.slice(0, 7), "month")),
  };
}
