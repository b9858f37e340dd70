/** One day of the network, ranked by a metric. */
import type { CityDayFinance, DirectorDay } from "../../../contracts/director";
import { sumOf } from "../../../lib/domain/money";
import type { Tone } from "../../../lib/screen/look/tone";
import type { DayFinanceCity } from "../reads/data";

/**
 * The key must be a field of the city's day finance, as it is used to read the amount straight
 * from there.
 */
interface Metric {
  key: keyof CityDayFinance;
  label: string;
  tone?: Tone;
}

const TURNOVER: Metric = { key: "sum", label: "Оборот" };
const ADVERTISING: Metric = { key: "adExpense", label: "Расход АД" };
const EXPENSE: Metric = { key: "expense", label: "Расход" };
const TRANSFER: Metric = { key: "transfer", label: "Отправка", tone: "teal" };

export const DIRB_DRILL_METRICS: readonly Metric[] = [
  TURNOVER,
  ADVERTISING,
  EXPENSE,
  { key: "bonus", label: "Бонус" },
  { key: "referralBonus", label: "Агронабор" },
  { key: "regionalDirectorShare", label: "Рег дир", tone: "violet" },
  TRANSFER,
];

/**
 * A city whose finance is absent reads as 0 here, so a caller that must tell an unread city from
 * an idle one has to look at `fin` itself.
 */
export function amountOf({ fin }: DayFinanceCity, key: Metric["key"]): number {
  return fin?.[key] ?? 0;
}

/**
 * Without a positive turnover the ratio is 0, which avoids a division by zero. An expense of 300
 * on a turnover of 2000 gives 0.15.
 */
function advertisingRatio({ fin }: DayFinanceCity): number {
  return fin && fin.sum > 0 ? fin.adExpense / fin.sum : 0;
}

export function networkDay(day: DirectorDay, cities: readonly DayFinanceCity[], metricKey: string | undefined) {
  const metric = DIRB_DRILL_METRICS.find(({ key }) => key === metricKey) ?? TURNOVER;
  const openCodes = day.openCities.map((code) => code.toLowerCase());
  // A refund ranks by its size, and counts with its sign.
  const size = (city: DayFinanceCity) => Math.abs(amountOf(city, metric.key));
  // A city with finance stays if it was open or has any metric other than zero. A refund of -500
  // stands above an amount of 300, and equal sizes are ordered by turnover.
  const available = cities
    .filter(({ fin, code }) => fin && (openCodes.includes(code) || DIRB_DRILL_METRICS.some(({ key }) => fin[key])))
    .sort((one, other) => size(other) - size(one) || amountOf(other, "sum") - amountOf(one, "sum"));
  const unavailable = cities.filter(({ fin }) => !fin);
  const ranked = available.filter((city) => size(city) > 0);
  // The sorted copy leaves the ranking of `available` as it is, since the rows and the leader
  // depend on it.
  const [advertiser] = available.toSorted((one, other) => advertisingRatio(other) - advertisingRatio(one));
  return {
    day,
    metric,
    secondary: [TURNOVER, TRANSFER, ADVERTISING, EXPENSE].filter((other) => other !== metric).slice(0, 3),
    openCodes,
    rows: [...available, ...unavailable],
    unavailable,
    leader: ranked[0],
    magnitude: sumOf(ranked, size),
    topThree: sumOf(ranked.slice(0, 3), size),
    // Signs count here, unlike in `magnitude`: amounts of 500 and -200 give a total of 300 and a
    // magnitude of 700.
    total: (key: Metric["key"]) => sumOf(available, (city) => amountOf(city, key)),
    withoutTransfer: available.filter((city) => amountOf(city, "sum") > 0 && amountOf(city, "transfer") === 0),
    advertiser: advertiser && { title: advertiser.title, ratio: advertisingRatio(advertiser) },
  };
}

export type NetworkDay = ReturnType<typeof networkDay>;
