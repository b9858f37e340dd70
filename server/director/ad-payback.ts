// Advertising is taken to pay back a month later: last month's spending against this month's growth.
import type { DirectorAdRoiReport } from "../../contracts/director";
import { addMonthsIso, type Period } from "../../lib/domain/calendar";
import { comparedMonths } from "../../lib/domain/compared";
import { sumOf } from "../../lib/domain/money";
import { listedExpenses } from "../expenses/records";
import type { City, World } from "../ground/world";
import { sumsBetween } from "../summary/periods";
import { businessDate } from "../workday/days";
import { networkCities } from "./city-month";

function approvedAdvertising(city: City, month: string): number {
  const approved = listedExpenses(city).filter(({ kind, approval }) => kind === "ad" && approval === "approved");
  // Dates are ISO text, so the month is matched as a prefix.
  return sumOf(approved, ({ date, amount }) => (date.startsWith(month) ? amount : 0));
}

/**
 * Cities that advertised last month are set against those that did not but had takings, whose
 * growth shows what happened without advertising.
 */
export function adPayback(world: World, month: string): Omit<DirectorAdRoiReport, "readBoundary"> {
  const adMonth = addMonthsIso(month, -1);
  const cities = networkCities(world);
  // A day is over once it is over everywhere.
  const [today = `${month}-01`] = cities.map(businessDate).sort();
  const periods = comparedMonths(month, today);
  // The last day counted, for the running month alone; any other month gives 0.
  const toDay = periods && today.startsWith(month) ? Number(periods.current.to.slice(8)) : 0;
  // Without periods to compare, takings count as 0.
  const takings = (city: City, period: Period | undefined) => (period ? sumsBetween(city, period).total.sum : 0);
  const compared = cities.map((city) => {
    const [revPrev, revCur] = [takings(city, periods?.previous), takings(city, periods?.current)];
    const ad = approvedAdvertising(city, adMonth);
    return { city: city.code, title: city.title, ad, revPrev, revCur, dRev: revCur - revPrev };
  });
  // Rounds to one decimal: growth of 2500 on 1000 spent is 25 tenths, so 2.5.
  const tenths = (part: number, whole: number) => Math.round((part * 10) / whole) / 10;
  // The filter also keeps the divisor above 0.
  const rows = compared.filter(({ ad }) => ad > 0).map((row) => ({ ...row, ratio: tenths(row.dRev, row.ad) }));
  // A city with no takings in either period says nothing about growth and is left out.
  const controls = compared.filter(({ ad, revPrev, revCur }) => ad <= 0 && revPrev + revCur > 0);
  const ad = sumOf(rows, (row) => row.ad);
  const growthOf = (group: typeof compared) => sumOf(group, ({ dRev }) => dRev);
  const controlsBefore = sumOf(controls, ({ revPrev }) => revPrev);
  // Ratios are null where there is nothing to divide by. For the controls the growth is multiplied
  // by 100 first: 50 more on 400 before gives 12.5 percent.
  return {
    ok: true,
    month,
    adMonth,
    toDay,
    rows: rows.sort((a, b) => b.ratio - a.ratio),
    totals: { ad, ratio: ad ? tenths(growthOf(rows), ad) : null },
    controls: {
      cities: controls.length,
      dRevPct: controlsBefore ? tenths(growthOf(controls) * 100, controlsBefore) : null,
    },
  };
}
