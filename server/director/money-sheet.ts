// The sheet «Деньги Общ»: the rouble cities' takings by day.
import type { DirectorMoneyGrid } from "../../contracts/director";
import { datesOfMonth, payrollRange } from "../../lib/domain/calendar";
import { towardsPlan } from "../../lib/domain/compared";
import { sumOf } from "../../lib/domain/money";
import { planReached } from "../../lib/domain/verdicts";
import type { World } from "../ground/world";
import { isWithin } from "../summary/periods";
import { plansOf } from "../summary/targets";
import { cityDays, networkCities } from "./city-month";

const DECADES = ["1", "2", "3"];

/** Only a number below 1 is read as a share, so the whole and more are written out. */
function percentText(percent: number | null): string | number {
  if (percent === null) return "";
  // 45.6 percent becomes the number 0.456, and 112.5 becomes the text "112,5%".
  return percent < 100 ? Math.round(percent * 10) / 1000 : `${String(percent).replace(".", ",")}%`;
}

/**
 * In percent with one decimal: 1 of 3 is 33.3. A whole of 0 has no share, and its cell stays
 * empty.
 */
function shareOf(part: number, whole: number): number | null {
  return whole ? Math.round((part * 1000) / whole) / 10 : null;
}

/**
 * Three blocks of days come first, each with its own head and an empty row after it, then four
 * rows for the month. The columns keep the order of `cities`, with the total last.
 */
export function moneySheet(world: World, month: string): DirectorMoneyGrid["grid"] {
  const cities = networkCities(world);
  // The total is appended as the last place, which the rows below rely on when they cut it off or
  // read it with `at(-1)`.
  const withTotal = (amounts: number[]) => [...amounts, sumOf(amounts, (amount) => amount)];
  const takings = cities.map((city) => new Map(cityDays(city, month).map(({ date, sum }) => [date, sum])));
  const head = ["Дата", ...cities.map(({ title }) => title), "Итого"];
  const dayRow = (date: string) => [
    date.split("-").reverse().join("."),
    ...withTotal(takings.map((byDate) => byDate.get(date) ?? 0)),
  ];
  const decades = DECADES.flatMap((decade) => {
    const dates = datesOfMonth(month).filter((date) => isWithin(payrollRange(month, decade), date));
    // The empty row is as wide as the head, so the grid stays rectangular.
    return [head, ...dates.map(dayRow), head.map(() => "")];
  });
  const totals = withTotal(takings.map((byDate) => sumOf([...byDate.values()], (amount) => amount)));
  const plans = withTotal(cities.map((city) => plansOf(city, month).target));
  const valueIn = (row: number[]) => (place: number) => row[place] ?? 0;
  // The total is replaced here, so that a city without a plan does not help to fulfil the others'.
  // If one city takes 800 of a planned 1000 and another takes 500 with no plan, 800 counts and the
  // cell shows 80 percent, not 130.
  const planned = [...totals.slice(0, -1), towardsPlan([...cities.keys()], valueIn(plans), valueIn(totals))];
  return [
    ...decades,
    ["Общая сумма", ...totals],
    ["%", ...totals.map((total) => percentText(shareOf(total, totals.at(-1) ?? 0)))],
    ["План", ...plans.map((plan) => plan || "")],
    ["Выполнение", ...planned.map((total, place) => percentText(planReached(total, plans[place] ?? 0)))],
  ];
}
