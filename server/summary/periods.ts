// A city's money over a period: always the sum of its days, never a share of a summed net.
import type { SameDays } from "../../contracts/analysis";
import type { MoneyFigures } from "../../contracts/summary";
import type { Period } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import { averageDay, sameDaysOf } from "../../lib/domain/verdicts";
import { oncePerRecord } from "../../lib/once";
import { expensesOf } from "../expenses/records";
import type { City } from "../ground/world";
import { penaltyPostingsOf } from "../penalties/records";
import { businessDate, knownDates, openedDay, peekDay } from "../workday/days";
import { type DayWork, financeOf, workOf } from "../workday/finance";
import type { Day } from "../workday/records";

/** Closed days that nobody has opened. Only opening can change one, and then it is asked itself. */
const keptWork = oncePerRecord((_city: City) => new Map<string, DayWork>());

export function workOn(city: City, date: string): DayWork {
  const kept = !openedDay(city, date) && keptWork(city).get(date);
  return kept || workAndKeep(peekDay(city, date));
}

export function workAndKeep(day: Day): DayWork {
  const work = workOf(day);
  if (work.isClosed) keptWork(day.city).set(day.date, work);
  return work;
}

/** The takings with the add-on sales: what counts towards every plan. */
export function turnoverOn(city: City, date: string): number {
  const { baseSum, addonSales } = workOn(city, date).ofShifts;
  return baseSum + addonSales;
}

/** What a city's pace in the month goes by, on whichever screen. */
export function sameDaysIn(city: City, month: string): SameDays {
  return sameDaysOf(month, businessDate(city), (period) =>
    sumOf(knownDates(city, period), (date) => turnoverOn(city, date)),
  );
}

/** In date order. Dates outside the city's history are left out; for every date of a month use `workOn`. */
export function workBetween(city: City, period: Period): DayWork[] {
  return knownDates(city, period).map((date) => workOn(city, date));
}

function figuresBy(amountOf: (figure: keyof MoneyFigures) => number): MoneyFigures {
  return {
    sum: amountOf("sum"),
    baseSum: amountOf("baseSum"),
    addonSales: amountOf("addonSales"),
    addonSalary: amountOf("addonSalary"),
    addonCompany: amountOf("addonCompany"),
    addonCost: amountOf("addonCost"),
    exits: amountOf("exits"),
    basePhotoSalary: amountOf("basePhotoSalary"),
    photoSalary: amountOf("photoSalary"),
    traineeSalary: amountOf("traineeSalary"),
    referralBonus: amountOf("referralBonus"),
    bonus: amountOf("bonus"),
    expense: amountOf("expense"),
    adExpense: amountOf("adExpense"),
    net: amountOf("net"),
    adminShare: amountOf("adminShare"),
    regionalShare: amountOf("regionalShare"),
    regionalDirectorShare: amountOf("regionalDirectorShare"),
    penalty: amountOf("penalty"),
    transfer: amountOf("transfer"),
  };
}

interface PeriodSums {
  total: MoneyFigures;
  /** Days with a turnover. */
  activeDayCount: number;
}

/** The sums of any days' money. Give it days of one currency. */
export function sumsOf(days: readonly MoneyFigures[]): PeriodSums {
  const total = figuresBy((figure) => sumOf(days, (day) => day[figure]));
  const activeDayCount = days.filter(({ sum }) => sum > 0).length;
  return { total, activeDayCount };
}

/** Nothing but zeros before the first day has ended. */
export function averageOf(days: readonly (MoneyFigures & { date: string })[], today: string): MoneyFigures {
  const sumOn = (day: MoneyFigures) => day.sum;
  return figuresBy((figure) => averageDay(days, today, sumOn, (day) => day[figure]) ?? 0);
}

/** Open days included, and those that have only an expense. */
export function sumsBetween(city: City, period: Period): PeriodSums {
  const booked = [...expensesOf(city), ...penaltyPostingsOf(city)].map(({ date }) => date);
  const dates = new Set([...knownDates(city, period), ...booked.filter((date) => isWithin(period, date))]);
  return sumsOf([...dates].map((date) => financeOf(workOn(city, date))));
}

export function isWithin({ from, to }: Period, date: string): boolean {
  return from <= date && date <= to;
}

/** A decade of its month, say, or the very period. */
export function isPartOf(period: Period, { from, to }: Period): boolean {
  return isWithin(period, from) && isWithin(period, to);
}
