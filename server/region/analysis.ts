// A manager's month for the analysis: the summary's money beside the exits behind it. Here `revenue` is the turnover.

import type { RegionAnalysis, RegionAnalysisCity, RegionAnalysisMonth } from "../../contracts/analysis";
import { sumCoverage } from "../../lib/domain/analysis";
import { payrollRange } from "../../lib/domain/calendar";
import { leaderPay } from "../../lib/domain/day-money";
import { sumOf } from "../../lib/domain/money";
import { paceOf, planReached } from "../../lib/domain/verdicts";
import { type CityMonth as CityWork, cityMonth } from "../analysis/city-month";
import { ratio } from "../analysis/sheets";
import { holdsCity, REGIONAL_ROLES } from "../cities/holders";
import { salaryOf } from "../cities/regionals";
import type { Call } from "../ground/call";
import type { Account } from "../ground/world";
import { openCasesIn } from "../history/centre";
import { forecastOf, turnoverForecast } from "../summary/forecast";
import { sameDaysIn, sumsOf, workOn } from "../summary/periods";
import { plansOf } from "../summary/targets";
import { tasksOf } from "../tasks/records";
import { countsOf } from "../tasks/views";
import { businessDate } from "../workday/days";
import { financeOf } from "../workday/finance";
import { earnedElsewhere, monthOf, type RegionMonth, salaryBuckets } from "./month";
import { regionPlans } from "./plans";
import type { Region } from "./scope";

/**
 * What `monthlyOf` needs of a city: the row that goes to the client, and the work behind it, whose
 * separate checks and revenue the row no longer holds.
 */
interface Analysed {
  row: RegionAnalysisCity;
  work: CityWork;
  salaryForecast: number;
}

/** Of the manager's own shares: theirs are the days ahead in the roles that they have now. */
function salaryForecast({ city, holdings }: RegionMonth[number], subject: Account, month: string): number {
  const earned = salaryOf(holdings);
  // Past earnings come from the holdings of the month, but the days ahead are reckoned by today's
  // roles. Somebody who has just given up a city keeps what was earned there and is forecast
  // nothing more.
  const roles = REGIONAL_ROLES.filter((role) => holdsCity(subject, city, role));
  const earnedOn = (date: string) => {
    const money = financeOf(workOn(city, date));
    return sumOf(roles, (role) => leaderPay(money, role));
  };
  // Where there is no forecast, what has been earned so far stands in for it.
  return forecastOf(city, payrollRange(month, "month"), earned, earnedOn) ?? earned;
}

/**
 * Joins two sources: the days give turnover and net, the work gives exits, hours and checks.
 * `revPerExit` divides the work's own revenue, not the turnover that the row shows as `revenue`.
 */
function analysedCity(cityMonths: RegionMonth[number], subject: Account, month: string): Analysed {
  const { city, days, holdings } = cityMonths;
  const work = cityMonth(city, month);
  const { sum: oborot, net } = sumsOf(days).total;
  const { code, title, currencyCode } = city;
  const monthGoal = plansOf(city, month).target;
  const sameDays = sameDaysIn(city, month);
  // The city's business date, so that `daily` ends with the running day and does not trail off in
  // empty days ahead.
  const today = businessDate(city);
  const row: RegionAnalysisCity = {
    code,
    title,
    currencyCode,
    oborot,
    revenue: oborot,
    net,
    monthGoal,
    planPct: planReached(oborot, monthGoal),
    forecastRevenue: turnoverForecast(city, payrollRange(month, "month"), oborot),
    ...sameDays,
    trendPct: paceOf([sameDays]),
    daily: days.filter(({ date }) => date <= today).map(({ sum }) => sum),
    exits: work.exits,
    hours: work.coverage.eligibleHours,
    people: work.people,
    points: work.points,
    avgCheck: ratio(
      sumOf(work.checks, (amount) => amount),
      work.checks.length,
    ),
    revPerExit: ratio(work.revenue, work.exits),
    regionalSalary: salaryOf(holdings, "regional"),
    regionalDirectorSalary: salaryOf(holdings, "director"),
    checkConsistency: work.consistency,
  };
  return { row, work, salaryForecast: salaryForecast(cityMonths, subject, month) };
}

/**
 * Plain counts, such as exits, hours and people, cover all cities. Money, and averages made of it,
 * cover only those that share the first city's currency, since sums in different currencies cannot
 * be added.
 */
function monthlyOf(all: readonly Analysed[], elsewhere: RegionMonth): RegionAnalysisMonth {
  const total = (from: readonly Analysed[], amountOf: (row: RegionAnalysisCity) => number) =>
    sumOf(from, ({ row }) => amountOf(row));
  const counted = all.filter(({ row }) => row.currencyCode === all[0]?.row.currencyCode);
  // A city without a plan is left out of both sides of the percentage. With 100 earned against a
  // plan of 200, and 50 more in a city without one, the month stands at 100 of 200 and not at 150.
  const planned = counted.filter(({ row }) => row.monthGoal > 0);
  // The average is taken over the checks themselves. One city with a check of 100 and another with
  // three of 40 average 220 / 4 = 55, whereas the mean of the two city averages would be 70.
  const checks = counted.flatMap(({ work }) => work.checks);
  const revenue = total(counted, (row) => row.oborot);
  const coverage = sumCoverage(counted.map(({ work }) => ({ timeCoverage: work.coverage })));
  const consistency = counted.map(({ row }) => row.checkConsistency);
  // Cities that have left the region add to the salary forecast only, and only in the same
  // currency.
  const isCounted = ({ city }: RegionMonth[number]) => city.currencyCode === all[0]?.row.currencyCode;
  // `totalCities` counts the cities in the first currency, like `goalCities` beside it, so the two
  // can be set against each other. A city without a forecast enters the forecast turnover with
  // what it has so far.
  return {
    exits: total(all, (row) => row.exits),
    revPerExit: ratio(
      sumOf(counted, ({ work }) => work.revenue),
      total(counted, (row) => row.exits),
    ),
    hours: total(all, (row) => row.hours),
    timeCoverage: coverage,
    avgCheck: ratio(
      sumOf(checks, (amount) => amount),
      checks.length,
    ),
    checkCount: sumOf(all, ({ work }) => work.checks.length),
    checkConsistency: {
      orphanCount: sumOf(consistency, ({ orphanCount }) => orphanCount),
      orphanTotal: sumOf(consistency, ({ orphanTotal }) => orphanTotal),
      checksQueries: consistency.flatMap(({ checksQueries }) => checksQueries),
    },
    people: total(all, (row) => row.people),
    points: total(all, (row) => row.points),
    planPct: planReached(
      total(planned, (row) => row.oborot),
      total(planned, (row) => row.monthGoal),
    ),
    goalCities: planned.length,
    totalCities: counted.length,
    revenue,
    forecastRevenue: total(counted, (row) => row.forecastRevenue ?? row.oborot),
    // What has left the region brings nothing more.
    salaryForecast:
      sumOf(counted, (own) => own.salaryForecast) +
      salaryOf(elsewhere.filter(isCounted).flatMap(({ holdings }) => holdings)),
    trendPct: paceOf(counted.map(({ row }) => row)),
  };
}

/**
 * The three omitted fields say who the manager is and which cities they have; they are left to the
 * caller.
 */
type Analysis = Omit<RegionAnalysis["regional"], "uid" | "displayName" | "cityCodes">;

export function regionAnalysis(call: Call, region: Region, month: string): Analysis {
  const { world } = call;
  const months = monthOf(region, month);
  const all = months.map((cityMonths) => analysedCity(cityMonths, region.subject, month));
  const elsewhere = earnedElsewhere(call, region, month);
  // Salary is counted with the cities that have left, while the buckets below are made from the
  // present ones. So a currency found only in former cities gets no bucket, and `cities` counts
  // the present ones.
  const earned = salaryBuckets([...months, ...elsewhere]);
  const currencyBuckets = salaryBuckets(months).map((bucket) => {
    const { currencyCode, cities } = bucket;
    // Turnover, net and transfer come from the present cities alone, unlike the salary beside
    // them.
    const own = months.filter(({ city }) => city.currencyCode === currencyCode);
    const { sum: oborot, net, transfer } = sumsOf(own.flatMap(({ days }) => days)).total;
    // As the regional screen has it: with what has left the region since.
    const { salary, regionalDirectorSalary } = earned.find((each) => each.currencyCode === currencyCode) ?? bucket;
    return { currencyCode, cities, salary, regionalDirectorSalary, oborot, net, transfer };
  });
  // The daily line can show one currency only: that of the first bucket, which is the first
  // city's.
  const counted = months.filter(({ city }) => city.currencyCode === currencyBuckets[0]?.currencyCode);
  const [first] = counted;
  // The first city sets the dates, up to its own business date. With no cities the list is empty.
  const shown = first?.days.filter(({ date }) => date <= businessDate(first.city)) ?? [];
  // Tasks are taken by city and not by month: `month` plays no part in these counts.
  const { active, review, overdue } = countsOf(tasksOf(world).filter(({ city }) => region.cities.includes(city)));
  // In `daily` the other cities' days are read by their place in the list, so the lists must run
  // over the same dates in the same order. A missing day adds 0.
  return {
    monthly: monthlyOf(all, elsewhere),
    daily: shown.map(({ date }, place) => ({ date, oborot: sumOf(counted, ({ days }) => days[place]?.sum ?? 0) })),
    mixedCurrency: currencyBuckets.length > 1,
    currencyBuckets,
    plans: regionPlans(world, region.subject, month),
    cities: all.map(({ row }) => row),
    tasks: { active, review, overdue },
    integrity: openCasesIn(call, region.cities),
  };
}
