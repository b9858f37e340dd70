/*
 * Turns a loosely typed reply about one city's month into figures that the rest of the summary can
 * count on. `parseMonth` checks the reply, parses its days first, and then builds the totals,
 * because shifts and regional amounts are summed from those parsed days. The small helpers beside
 * it answer questions about figures that are already parsed. Nothing here keeps state between
 * calls.
 */
import type { CityRecord } from "../../../contracts/city";
import type { Reply } from "../../../contracts/reply";
import type { DecadeNumber, MoneyFigures, SummaryTotals } from "../../../contracts/summary";
import { decadeOf, monthLabelRu } from "../../../lib/domain/calendar";
import { formatNumber, sumOf } from "../../../lib/domain/money";
import { averageDay } from "../../../lib/domain/verdicts";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";

export interface Figures extends MoneyFigures {
  /** What the regional manager is due: the payout record's amount where it has one, else `regionalShare`. */
  regional: number;
}

export interface Day extends Figures {
  date: string;
  regionalDirectorEnabled: boolean;
  comment: string;
}

export interface Month {
  city: string;
  month: string;
  monthLabel: string;
  todayDate: string;
  /**
   * Taken from the reply as it stands, not counted from `days`.
   */
  activeDayCount: number;
  today: { exits: number; levels: Record<string, number> };
  days: Day[];
  totals: Record<keyof SummaryTotals, Figures>;
  /** The payouts could not be read: `regional` is the month's own share on every day. */
  lacksPayouts?: true;
}

export const UNAVAILABLE = "Сводная недоступна";
export const LACKS_PAYOUTS = "Не удалось сверить начисление регионалу. Показана доля по расчёту месяца.";

/**
 * Each `key` is also a key of `Month.totals`, so an entry here leads straight to its figures.
 */
export const DECADES = [
  { number: 1, key: "decade1", label: "Декада 01", hint: "1–10" },
  { number: 2, key: "decade2", label: "Декада 02", hint: "11–20" },
  { number: 3, key: "decade3", label: "Декада 03", hint: "21–конец" },
] as const;

/** Goes by the rounded percentage, the one that is shown. */
export function decadeFulfilTone(percent: number): "ok" | "warn" | "bad" {
  // 100 is already "ok", 99 and 70 are "warn", and 69 is "bad".
  if (percent >= 100) return "ok";
  return percent >= 70 ? "warn" : "bad";
}

/**
 * Either sign is enough: a day with shifts but no takings counts, and so does one with takings but
 * no shifts recorded.
 */
export function wasWorked({ sum, exits }: Figures): boolean {
  return sum > 0 || exits > 0;
}

/** A penalty for a day that was closed late is the one part of the transfer that has no column. */
export function penaltyNote({ penalty }: Figures): string {
  return penalty === 0 ? "" : `штраф ${formatNumber(penalty)}`;
}

export function hasRegionalDirector({ city, days }: Month, cities: readonly CityRecord[]): boolean {
  const record = asRecord(cities.find(({ code }) => code === city));
  // The `_eff` rate wins whenever it is present, even as 0; `_pct` is read only when it is null or
  // absent.
  if (asNumber(record.regional_director_eff ?? record.regional_director_pct) > 0) return true;
  // Without a positive rate the month's own days decide, so a month that carries a share still
  // counts after the rate has gone to zero. A negative share counts too.
  return days.some((day) => day.regionalDirectorEnabled || day.regionalDirectorShare !== 0);
}

function parseFigures(block: Record<string, unknown>): MoneyFigures {
  // The fallback steps in only for a null or absent field; a 0 that was sent stays 0. With `sum`
  // 1000, `addonSales` 200 and no `baseSum`, the base becomes 800.
  const amount = (name: keyof MoneyFigures, fallback = 0) => asNumber(block[name] ?? fallback);
  return {
    sum: amount("sum"),
    baseSum: amount("baseSum", amount("sum") - amount("addonSales")),
    addonSales: amount("addonSales"),
    addonSalary: amount("addonSalary"),
    addonCompany: amount("addonCompany", amount("addonSales") - amount("addonSalary")),
    addonCost: amount("addonCost"),
    exits: amount("exits"),
    basePhotoSalary: amount("basePhotoSalary", amount("photoSalary") - amount("addonSalary")),
    photoSalary: amount("photoSalary"),
    traineeSalary: amount("traineeSalary"),
    referralBonus: amount("referralBonus"),
    bonus: amount("bonus"),
    expense: amount("expense"),
    adExpense: amount("adExpense"),
    net: amount("net"),
    adminShare: amount("adminShare"),
    regionalShare: amount("regionalShare"),
    regionalDirectorShare: amount("regionalDirectorShare"),
    penalty: amount("penalty"),
    transfer: amount("transfer"),
  };
}

/**
 * `regionalAmounts` is keyed by the day's date. With a share of 500 and 450 recorded for that
 * date, `regional` is 450; a recorded 0 also stands, and only a missing entry falls back to 500.
 */
function parseDay(day: Record<string, unknown>, regionalAmounts: Record<string, unknown>): Day {
  const date = asText(day.date);
  const figures = parseFigures(day);
  return {
    ...figures,
    regional: asNumber(regionalAmounts[date] ?? figures.regionalShare),
    date,
    regionalDirectorEnabled: day.regionalDirectorEnabled === true,
    comment: asText(day.comment),
  };
}

/** Money is the server's own sums. Only the shifts and the regional manager's amounts are added up from the days. */
function parseTotals(blocks: Record<string, unknown>, days: Day[], today: string): Month["totals"] {
  // The two sums come after the spread so that they replace whatever the block says. Days with
  // `regional` 300 and 500 give the period 800.
  const over = (key: keyof SummaryTotals, period: Day[]): Figures => ({
    ...parseFigures(asRecord(blocks[key])),
    exits: sumOf(period, (day) => day.exits),
    regional: sumOf(period, (day) => day.regional),
  });
  // The comparison is strict and `decadeOf` answers in text, so the number is converted first;
  // otherwise no day would match.
  const daysOf = (decade: DecadeNumber) => days.filter(({ date }) => decadeOf(date) === String(decade));
  // The average has no period to add up, so its `regional` comes from `averageDay` instead, and is
  // 0 when that has no answer.
  const [sumOn, regionalOn] = [(day: Day) => day.sum, (day: Day) => day.regional];
  return {
    total: over("total", days),
    decade1: over("decade1", daysOf(1)),
    decade2: over("decade2", daysOf(2)),
    decade3: over("decade3", daysOf(3)),
    average: { ...over("average", []), regional: averageDay(days, today, sumOn, regionalOn) ?? 0 },
  };
}

/** Throws unless the reply is about the city and month that were asked for. `regionalAmounts` is the pairing's. */
export function parseMonth(reply: Reply, city: string, month: string): Month {
  // A reply that leaves out its city or month passes, but one that names another is refused. An
  // empty `days` list is accepted; a missing one is not.
  if ((reply.city ?? city) !== city || (reply.month ?? month) !== month || !Array.isArray(reply.days)) {
    throw new Error(UNAVAILABLE);
  }
  const days = asRecords(reply.days).map((day) => parseDay(day, asRecord(reply.regionalAmounts)));
  const todayDate = asText(reply.todayDate);
  const today = asRecord(reply.today);
  const levels = Object.entries(asRecord(today.levels)).map(([level, count]) => [level, asNumber(count)]);
  return {
    city,
    month,
    monthLabel: asText(reply.monthLabel) || monthLabelRu(month),
    todayDate,
    activeDayCount: asNumber(reply.activeDayCount),
    today: { exits: asNumber(today.exits), levels: Object.fromEntries(levels) },
    days,
    totals: parseTotals(asRecord(reply.totals), days, todayDate),
    ...(reply.lacksPayouts === true && { lacksPayouts: true }),
  };
}
