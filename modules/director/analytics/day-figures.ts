// Sums over a month's days. An unfinished month is always compared with the same stretch of the month before.
import type { DirectorDay, DirectorMoneyGrid } from "../../../contracts/director";
import { weekdayIndex } from "../../../lib/domain/calendar";
import { sumOf } from "../../../lib/domain/money";
import { asNumber } from "../../../lib/parse";
import { dayOfMonth } from "../overview/figures";

export type DayField = "oborot" | "net" | "transfer" | "adExpense" | "expense" | "bonus" | "dirExpense";
type Takings = Pick<DirectorDay, "date" | "oborot">;

export const LONGEST_MONTH = 31;
/** Fewer days with takings say nothing about a pace. */
const CORRIDOR_DAYS = 5;

/** Both days belong to it. */
export function sumOfDays<Field extends DayField>(
  days: readonly Pick<DirectorDay, "date" | Field>[],
  field: Field,
  from: number,
  to: number,
): number {
  return sumOf(days, (day) => (dayOfMonth(day.date) >= from && dayOfMonth(day.date) <= to ? asNumber(day[field]) : 0));
}

/** The days of a longer month fold into the last one, so that its line ends at its whole total. */
export function runningTotals(days: readonly Takings[], length: number): number[] {
  return Array.from({ length }, (_, place) =>
    sumOfDays(days, "oborot", 1, place + 1 === length ? LONGEST_MONTH : place + 1),
  );
}

export function daysWithTakings<Day extends Takings>(days: readonly Day[]): Day[] {
  return days.filter(({ oborot }) => oborot > 0);
}

/** The mean of the days with takings that fall on these weekdays, Monday being 0. */
export function weekdayMean(days: readonly Takings[], weekdays: readonly number[]): { mean: number; count: number } {
  const counted = daysWithTakings(days).filter(({ date }) => weekdays.includes(weekdayIndex(date)));
  const count = counted.length;
  return { mean: count && Math.round(sumOf(counted, ({ oborot }) => oborot) / count), count };
}

/**
 * Where the month ends if every day that is left goes like its worst days, or like its best. The running day is one of
 * these, unless it has brought more already.
 */
export function forecastCorridor(days: readonly Takings[], lastFinished: number, length: number) {
  const passed = daysWithTakings(days).filter(({ date }) => dayOfMonth(date) <= lastFinished);
  if (lastFinished >= length || passed.length < CORRIDOR_DAYS) return undefined;
  passed.sort((first, second) => first.oborot - second.oborot);
  const count = Math.max(3, Math.round(0.3 * passed.length));
  const fact = sumOfDays(days, "oborot", 1, lastFinished);
  const today = sumOfDays(days, "oborot", lastFinished + 1, lastFinished + 1);
  const endAt = (pace: Takings[]) => {
    const perDay = sumOf(pace, ({ oborot }) => oborot) / count;
    return fact + Math.max(today, perDay) + perDay * (length - lastFinished - 1);
  };
  return { low: endAt(passed.slice(0, count)), high: endAt(passed.slice(-count)) };
}

interface IdleCity {
  name: string;
  emptyDays: number;
  lost: number;
}

function takingsByCity(grid: DirectorMoneyGrid["grid"], month: string, lastDay: number) {
  const cities = new Map<string, Map<number, number>>();
  let names: string[] = [];
  for (const row of grid) {
    const first = String(row[0] ?? "").trim();
    if (first.toLowerCase() === "дата") names = row.map((cell) => String(cell).trim());
    const [, dayText, monthNumber, year] = /^(\d\d)\.(\d\d)\.(\d{4})$/.exec(first) ?? [];
    const day = Number(dayText);
    if (`${year}-${monthNumber}` !== month || day < 1 || day > lastDay) continue;
    // The last cell is the row's total.
    for (let column = 1; column < row.length - 1; column++) {
      const name = names[column];
      if (!name) continue;
      const byDay = cities.get(name) ?? new Map<number, number>();
      cities.set(name, byDay.set(day, (byDay.get(day) ?? 0) + asNumber(row[column])));
    }
  }
  return cities;
}

/** Each empty day of a working city is valued at that city's average day. The largest loss comes first. */
export function idleCities(grid: DirectorMoneyGrid["grid"], month: string, lastDay: number): IdleCity[] {
  const cities = [...takingsByCity(grid, month, lastDay)].flatMap(([name, byDay]) => {
    const worked = [...byDay.values()].filter((amount) => amount > 0);
    const emptyDays = lastDay - worked.length;
    if (!worked.length || !emptyDays) return [];
    return { name, emptyDays, lost: Math.round((emptyDays * sumOf(worked, (amount) => amount)) / worked.length) };
  });
  return cities.sort((first, second) => second.lost - first.lost);
}
