/*
 * Builds the dashboard's reply from one set of city days. `networkDayOf` settles the cities and
 * their dates, each day becomes a row, and the attention figures are added up from those rows, so
 * they agree with the list. Totals take just the days in the first city's currency, while the
 * buckets cover each currency apart. Archived cities join the list when finance is asked for, and
 * stay out of the other figures.
 */
import type { CityDayFinance } from "../../contracts/director";
import type { CurrencyBucket, HomeDashboardCity, HomeDashboardReply } from "../../contracts/home";
import { sumOf } from "../../lib/domain/money";
import { expensesThatAre } from "../approvals/queue";
import { citiesOfMonths } from "../director/city-month";
import type { RequestCall } from "../ground/call";
import { readBoundary } from "../ground/read-boundary";
import { seesCity } from "../ground/rights";
import { newLeadCount } from "../hiring/records";
import { freePlaceCount } from "../shifts/places";
import { type CityDay, cityDayOf, cityRow, networkDayOf, totalsOf } from "./city-day";

function dayFinance({ money }: CityDay): CityDayFinance {
  const { sum, photoSalary, traineeSalary, adExpense, expense, bonus, referralBonus, net, transfer } = money;
  const { adminShare: admin, regionalShare: regional, regionalDirectorShare } = money;
  const spent = { photoSalary, traineeSalary, adExpense, expense, bonus, referralBonus };
  return { sum, ...spent, net, admin, regional, regionalDirectorShare, transfer };
}

/**
 * The takings belong to the date of the day, but free places, pending expenses and new leads are
 * asked for by city alone, so they do not follow a picked date.
 */
function dashboardCity(day: CityDay): HomeDashboardCity {
  return {
    ...cityRow(day),
    shiftsOpen: freePlaceCount(day.city),
    netToday: day.money.net,
    pendingApprovals: expensesThatAre("pending", [day.city]).length,
    newLeads: newLeadCount(day.city),
    dayExists: day.exists,
    dayClosed: day.isClosed,
  };
}

/**
 * Filtering by currency first is what allows `totalsOf`, which must be given days of one currency.
 */
function bucketOf(days: readonly CityDay[], currencyCode: string): CurrencyBucket {
  const own = days.filter(({ city }) => city.currencyCode === currencyCode);
  const { revenue, net } = totalsOf(own);
  return { currencyCode, revenue, net, cities: own.map(({ city }) => city.code) };
}

/** Archived cities are in no figure of Home, but the director's day adds them up and lists what each brought. */
function archivedDays({ world, account }: RequestCall, date: string): CityDay[] {
  // These cities are not among the visible ones of `networkDayOf`, so the caller's right to see
  // them is checked here.
  return citiesOfMonths(world)
    .filter((city) => city.isArchived && seesCity(account, city))
    .map((city) => cityDayOf(city, date));
}

export function dashboardReply(call: RequestCall): HomeDashboardReply {
  const { date, days, currencyCode, counted } = networkDayOf(call);
  const withFinance = call.input.fin === "1";
  // Made before archived cities are added, and used for attention and currencies, so asking for
  // finance changes neither.
  const cities = days.map(dashboardCity);
  const citiesAtRisk = cities.filter(({ status }) => status === "atrisk").map(({ city }) => city);
  const currencies = [...new Set(cities.map((city) => city.currencyCode))];
  // `citiesAtRisk` is counted over all the rows, also those in another currency, unlike the sums
  // beside it. Archived cities are all read for the one `date` of the reply, even where the
  // visible ones each have their own.
  return {
    ok: true,
    date,
    currencyCode,
    totals: { ...totalsOf(counted), citiesAtRisk: citiesAtRisk.length },
    attention: {
      pendingApprovals: sumOf(cities, (city) => city.pendingApprovals),
      openShifts: sumOf(cities, (city) => city.shiftsOpen),
      newLeads: sumOf(cities, (city) => city.newLeads),
      citiesAtRisk,
    },
    cities: withFinance
      ? [...days, ...archivedDays(call, date)].map((day) => ({ ...dashboardCity(day), fin: dayFinance(day) }))
      : cities,
    currencies,
    currencyBuckets: Object.fromEntries(currencies.map((code) => [code, bucketOf(days, code)])),
    mixedCurrency: currencies.length > 1,
    ...(withFinance && { readBoundary: readBoundary(call) }),
  };
}
