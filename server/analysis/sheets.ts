// The month's tables: by days, by points and by people.

import type {
  AnalysisCell,
  AnalysisDayRow,
  AnalysisSheet,
  AnalysisShift,
  RankedSheet,
  TimeCoverage,
} from "../../contracts/analysis";
import { sumCoverage, tidyDecimal, WITHOUT_POINT } from "../../lib/domain/analysis";
import { payrollRange } from "../../lib/domain/calendar";
import { CODE_TO_LEVEL } from "../../lib/domain/levels";
import { sumOf } from "../../lib/domain/money";
import { groupedBy } from "../../lib/grouped";
import { twoDigits } from "../../lib/text";
import { cityDays } from "../director/city-month";
import type { City } from "../ground/world";
import { forecastOf } from "../summary/forecast";
import { workOn } from "../summary/periods";
import { businessDate } from "../workday/days";
import { type WorkedDay, workedDays } from "./shifts";

/** The saved copies know the columns by these very words. */
const DAY_HEADERS = [
  "Дата",
  "Выходов",
  "0",
  "П",
  "Н",
  "Ш",
  "СШ",
  "ПРО",
  "Учтённые часы",
  "Сбор всего",
  "ЗП начислено",
  "ЗП стажировщики",
  "Читым в кассу(не отправка)",
  "Сред. сбор/ч",
  "₽/выход",
  "Сред. ЗП/ч",
  "Max сбор",
  "Макс ЗП",
  "СП",
];
/**
 * In the order of the same columns in DAY_HEADERS: dayCells fills them by position, so both lists
 * must change together.
 */
const LEVEL_COLUMNS = ["0", "П", "Н", "Ш", "СШ", "ПРО"];

/**
 * The headers after the number and the name. Their order must match the cells that rankedSheet
 * lists from exits onwards.
 */
const RANKED_HEADERS = [
  "Выходы",
  "Средний сбор",
  "Общий сбор",
  "Сбор/Ч",
  "₽/час",
  "ЗП общая",
  "средняя ЗП",
  "Время работы общее",
  "Среднее время работы",
];

/**
 * Adds up the exits figure of the records instead of counting them, so each weighs what its own
 * figure says.
 */
function exitsOf(shifts: readonly AnalysisShift[]): number {
  return tidyDecimal(sumOf(shifts, ({ exits }) => exits));
}

/** Rounded; null where there is nothing to divide by. */
export function ratio(amount: number, divisor: number): number | null {
  return divisor > 0 ? Math.round(amount / divisor) : null;
}

/**
 * Only shifts with counted time bring their pay, since the hours come from those alone. With 3000
 * for 10 counted hours and 2000 for a shift without any, the rate is 300, not 500. The coverage
 * must be summed from the same shifts.
 */
function payPerHour(shifts: readonly AnalysisShift[], { eligibleHours }: TimeCoverage): number | null {
  const timed = shifts.filter(({ timeCoverage }) => (timeCoverage.eligible ?? 0) > 0);
  return ratio(
    sumOf(timed, ({ photoSalary }) => photoSalary),
    eligibleHours,
  );
}

/**
 * Serves a single day and the total row alike. The total is computed from all the shifts afresh,
 * because rates and maxima cannot be added up from the rows. The net comes from the caller, as
 * shifts do not hold it.
 */
function dayCells(label: string, shifts: readonly AnalysisShift[], net: number): AnalysisCell[] {
  const coverage = sumCoverage(shifts);
  const [exits, revenue] = [exitsOf(shifts), sumOf(shifts, (shift) => shift.revenue)];
  // A level code missing from CODE_TO_LEVEL is compared as it stands. A level without a column
  // still counts in the exits.
  const atLevel = (level: string) =>
    exitsOf(shifts.filter((shift) => (CODE_TO_LEVEL[shift.level] ?? shift.level) === level));
  // Shifts of one person on one date are joined before the maximum is sought: 8000 and 5000 make a
  // best of 13000. The date in the key keeps the days apart in the total row.
  const personDays = [...groupedBy(shifts, ({ date, employeeKey }) => `${date} ${employeeKey}`).values()];
  // The 0 keeps the maximum of an empty list from being -Infinity.
  const most = (figure: "revenue" | "photoSalary") =>
    Math.max(0, ...personDays.map((own) => sumOf(own, (shift) => shift[figure])));
  return [
    label,
    exits,
    ...LEVEL_COLUMNS.map(atLevel),
    coverage.eligibleHours,
    revenue,
    sumOf(shifts, ({ photoSalary }) => photoSalary),
    sumOf(shifts, ({ internSalary }) => internSalary),
    net,
    ratio(coverage.eligibleRevenue, coverage.eligibleHours),
    ratio(revenue, exits),
    payPerHour(shifts, coverage),
    most("revenue"),
    most("photoSalary"),
    atLevel("СП"),
  ];
}

function sheetOf(city: City, month: string) {
  const { code, title, currencyCode, world } = city;
  return {
    ok: true,
    city: { code, title, currencyCode },
    month,
    syncedAt: new Date(world.now()).toISOString(),
  } as const;
}

/**
 * As it travels: a busy month has three thousand of these records, and most counters of one exit are 0. Its rate is no
 * part of any sum.
 */
function travelling(shift: AnalysisShift): AnalysisShift {
  // Dropping empty counters means a reader has to take a missing one as 0, as payPerHour does.
  const counted = Object.entries(shift.timeCoverage).filter(([counter, value]) => value && counter !== "rate");
  return { ...shift, timeCoverage: Object.fromEntries(counted) };
}

export function monthSheet(city: City, month: string): AnalysisSheet {
  const todayDate = businessDate(city);
  const worked = new Map(workedDays(city, payrollRange(month, "month")).map((day) => [day.date, day]));
  // A day earns a row by exits or by an expense, so a day with costs and no work still shows in
  // the net.
  const days = cityDays(city, month).filter(({ exits, expense }) => exits > 0 || expense !== 0);
  const rows = days.map(({ date, net }): AnalysisDayRow => {
    // Such a day may have no entry among the worked ones; it then counts as open and without
    // shifts.
    const { shifts = [], isClosed = false } = worked.get(date) ?? {};
    const [year, monthNumber, dayNumber] = date.split("-");
    return {
      date,
      isTotal: false,
      dayStatus: isClosed ? "closed" : "open",
      isCurrent: date === todayDate && !isClosed,
      timeCoverage: sumCoverage(shifts),
      cells: dayCells(`${dayNumber}.${monthNumber}.${year}`, shifts, net),
    };
  });
  const scopeShifts = [...worked.values()].flatMap(({ shifts }) => shifts);
  const takings = sumOf(scopeShifts, ({ revenue }) => revenue);
  const takingsOn = (date: string) => workOn(city, date).ofShifts.baseSum;
  // A month without rows gets no total row either.
  if (rows.length) {
    const net = sumOf(days, (day) => day.net);
    const timeCoverage = sumCoverage(scopeShifts);
    rows.push({ date: "", isTotal: true, timeCoverage, cells: dayCells("Итого", scopeShifts, net) });
  }
  // A forecast is given only for the month that holds the business date: 2025-03-14 starts with
  // 2025-03, while other months get null.
  return {
    ...sheetOf(city, month),
    headers: DAY_HEADERS,
    rows,
    todayDate,
    scopeShifts: scopeShifts.map(travelling),
    scopePointShifts: [...worked.values()].flatMap(({ pointShifts }) => pointShifts.map(travelling)),
    addonCompany: sumOf(days, (day) => day.addonCompany),
    forecast: todayDate.startsWith(month) ? forecastOf(city, payrollRange(month, "month"), takings, takingsOn) : null,
  };
}

/**
 * Rounding to whole minutes comes before the split, so 60 minutes cannot appear: 7.999 hours are
 * 480 minutes and read 8:00.
 */
function clockOf(hours: number): string {
  const minutes = Math.round(hours * 60);
  return `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}`;
}

/**
 * What sets one ranked table apart from another: which records of a day it takes, what it groups
 * them by and the name it shows for a group.
 */
interface Ranking {
  header: string;
  shiftsOf(day: WorkedDay): AnalysisShift[];
  keyOf(shift: AnalysisShift): string;
  nameOf(shift: AnalysisShift): string;
}

export const BY_POINT: Ranking = {
  header: "Точка",
  shiftsOf: ({ pointShifts }) => pointShifts,
  keyOf: ({ pointKey }) => pointKey,
  nameOf: ({ pointName }) => pointName || WITHOUT_POINT,
};

export const BY_PERSON: Ranking = {
  header: "ФИО",
  shiftsOf: ({ shifts }) => shifts,
  keyOf: ({ employeeKey }) => employeeKey,
  nameOf: ({ employeeName }) => employeeName || "Без ФИО",
};

/** A name has one spelling, whoever typed it: the first of the month. Coordinates are found by it. */
export function rankedSheet(city: City, month: string, { header, shiftsOf, keyOf, nameOf }: Ranking): RankedSheet {
  const shifts = workedDays(city, payrollRange(month, "month")).flatMap(shiftsOf);
  // Grouping goes by key, so different spellings under one key share a row.
  const groups = [...groupedBy(shifts, keyOf).values()].map((own) => ({
    name: own[0] ? nameOf(own[0]) : "",
    own,
    revenue: sumOf(own, ({ revenue }) => revenue),
  }));
  const rows = groups
    .sort((a, b) => b.revenue - a.revenue)
    .map(({ name, own, revenue }, place): { cells: AnalysisCell[] } => {
      const coverage = sumCoverage(own);
      const [exits, salary] = [exitsOf(own), sumOf(own, ({ photoSalary }) => photoSalary)];
      // Average time divides by the exits with counted time, not by all exits: 45 hours over 6
      // give 7.5, shown as 7:30.
      const averageTime = coverage.eligible > 0 ? clockOf(coverage.eligibleHours / coverage.eligible) : null;
      return {
        cells: [
          place + 1,
          name,
          exits,
          ratio(revenue, exits),
          revenue,
          ratio(coverage.eligibleRevenue, coverage.eligibleHours),
          payPerHour(own, coverage),
          salary,
          ratio(salary, exits),
          coverage.eligibleHours,
          averageTime,
        ],
      };
    });
  return { ...sheetOf(city, month), headers: ["№", header, ...RANKED_HEADERS], rows };
}
