// The network's month: sums over the cities' days, with the director's expenses and the owners' shares beside them.

import type {
  DataFlag,
  DirectorCapabilities,
  DirectorCityRow,
  DirectorDay,
  DirectorFigures,
  DirectorKpis,
  DirectorMonth,
  DirectorPartner,
  OwnersSplit,
} from "../../contracts/director";
import { datesOfMonth, payrollRange } from "../../lib/domain/calendar";
import { towardsPlan } from "../../lib/domain/compared";
import { dirShareField, isInNetworkCurrency } from "../../lib/domain/director";
import { sumOf } from "../../lib/domain/money";
import { averageDay, neededPerDay, planReached } from "../../lib/domain/verdicts";
import { isApprover } from "../ground/rights";
import type { Account, City, World } from "../ground/world";
import { turnoverForecast } from "../summary/forecast";
import { sumsOf } from "../summary/periods";
import { plansOf } from "../summary/targets";
import { businessDate } from "../workday/days";
import { type CityDay, citiesOfMonths, cityDays } from "./city-month";
import { balancesIn, directorExpenseOn, sharingOf } from "./settlement";
import { sharesOf, splitOf } from "./split";

/**
 * One city with its day rows for the requested month. `directorMonth` builds these pairs once, and
 * the rows, network days, forecast and data flags all read from them.
 */
interface CityMonth {
  city: City;
  days: CityDay[];
}

/**
 * Builds the table row of one city from its own days alone, in that city's own currency, so it
 * also serves cities left out of the network sums.
 */
function cityRow({ city, days }: CityMonth): DirectorCityRow {
  const { total, activeDayCount } = sumsOf(days);
  const { net, addonSales, addonCompany, transfer, adminShare, regionalShare, regionalDirectorShare } = total;
  // A day stays if it has turnover or a transfer. One with turnover 0 and transfer -500 therefore
  // appears in `dailyTransfer` but not in `daily`, while a day with turnover and no transfer
  // appears in both.
  const withMoney = days.filter((day) => day.sum || day.transfer);
  return {
    city: city.code,
    title: city.title,
    currencyCode: city.currencyCode,
    oborot: total.sum,
    days: activeDayCount,
    avgDay: averageDay(days, businessDate(city), ({ sum }) => sum) ?? 0,
    net,
    addonSales,
    addonCompany,
    transfer,
    adminShare,
    regionalShare,
    regionalDirectorShare,
    daily: Object.fromEntries(withMoney.filter((day) => day.sum).map((day) => [day.date, day.sum])),
    dailyTransfer: Object.fromEntries(withMoney.map((day) => [day.date, day.transfer])),
  };
}

/** Rouble cities first, each group by turnover. */
function byTurnover(rows: DirectorCityRow[]): DirectorCityRow[] {
  const group = (row: DirectorCityRow) => (isInNetworkCurrency(row) ? 0 : 1);
  // Sorts the given array in place; the caller hands over a fresh one from `map`.
  return rows.sort((a, b) => group(a) - group(b) || b.oborot - a.oborot);
}

/**
 * Adds up one date over the given cities. They must share a currency, because the amounts are
 * summed without conversion.
 */
function networkDay(world: World, date: string, cities: readonly CityMonth[], split: OwnersSplit): DirectorDay {
  // The city code travels with its day so that `openCities` can still be told after the amounts
  // have been merged.
  const ofCities = cities.flatMap(({ city, days }) =>
    days.filter((day) => day.date === date).map((day) => ({ code: city.code, day })),
  );
  const { total } = sumsOf(ofCities.map(({ day }) => day));
  const { adExpense, expense, bonus, referralBonus, regionalDirectorShare, transfer, net } = total;
  const dirExpense = directorExpenseOn(world, date);
  const day: DirectorDay = {
    date,
    oborot: total.sum,
    adExpense,
    expense,
    bonus,
    referralBonus,
    regionalDirectorShare,
    transfer,
    dirExpense,
    net,
    openCities: ofCities.filter(({ day }) => day.isOpen).map(({ code }) => code),
  };
  // The owners divide what the transfer leaves after the director's expense: 100000 less 12000
  // gives 88000 to share. On a date with an expense and no transfer the amount is negative, and it
  // is passed on as such.
  for (const [key, share] of sharesOf(transfer - dirExpense, split)) day[dirShareField(key)] = share;
  return day;
}

/**
 * Fills one set of figures by asking `amountOf` for each name, so totals and averages have the
 * same shape. Partner fields depend on the month's split and are added after the fixed ones.
 */
function figuresBy(
  partners: readonly DirectorPartner[],
  amountOf: (figure: keyof DirectorFigures) => number,
): DirectorFigures {
  const figures: DirectorFigures = {
    oborot: amountOf("oborot"),
    adExpense: amountOf("adExpense"),
    expense: amountOf("expense"),
    bonus: amountOf("bonus"),
    referralBonus: amountOf("referralBonus"),
    regionalDirectorShare: amountOf("regionalDirectorShare"),
    transfer: amountOf("transfer"),
    dirExpense: amountOf("dirExpense"),
    net: amountOf("net"),
  };
  for (const { key } of partners) figures[dirShareField(key)] = amountOf(dirShareField(key));
  return figures;
}

interface NetworkMonth {
  month: string;
  cities: readonly CityMonth[];
  days: readonly DirectorDay[];
  totals: DirectorFigures;
  /** The running day; the earlier one while cities further east have begun the next. */
  today: string;
}

const takenOn = ({ oborot }: DirectorDay) => oborot;

/**
 * Weighs the month's turnover against the city plans. The helpers below each give one city's
 * amount, so the same ones serve plain sums and `towardsPlan`.
 */
function forecastOf({ month, cities, days, today }: NetworkMonth): DirectorKpis["forecast"] {
  const planOf = ({ city }: CityMonth) => plansOf(city, month).target;
  const turnoverOf = (city: CityMonth) => sumOf(city.days, ({ sum }) => sum);
  // Counts days before the city's own business date, so the running day is left out even when
  // cities are on different dates. ISO dates compare correctly as text.
  const finishedOf = ({ city, days }: CityMonth) =>
    sumOf(days, ({ date, sum }) => (date < businessDate(city) ? sum : 0));
  const forecastOfCity = (own: CityMonth) => {
    const taken = turnoverOf(own);
    // Where no forecast can be given, the city counts with what it has already taken, not with
    // nothing.
    return turnoverForecast(own.city, payrollRange(month, "month"), taken) ?? taken;
  };
  const monthPlan = sumOf(cities, planOf);
  const plannedOborot = towardsPlan(cities, planOf, turnoverOf);
  const forecastDonePct = planReached(plannedOborot, monthPlan);
  // `daysLeft` includes the running day, matching `byYesterday`, which leaves its takings out: on
  // the 14th of a 31-day month 18 days are left. `forecastDonePct` is omitted, not sent as null,
  // when there is no percentage.
  return {
    factOborot: sumOf(cities, turnoverOf),
    avgDay: averageDay(days, today, takenOn) ?? 0,
    monthForecast: sumOf(cities, forecastOfCity),
    monthPlan,
    plannedOborot,
    unplannedCities: cities.filter((city) => !planOf(city) && turnoverOf(city)).length,
    neededPerDay: neededPerDay({
      plan: monthPlan,
      byYesterday: towardsPlan(cities, planOf, finishedOf),
      forecast: towardsPlan(cities, planOf, forecastOfCity),
      daysLeft: days.filter(({ date }) => date >= today).length,
    }),
    ...(forecastDonePct !== null && { forecastDonePct }),
  };
}

/**
 * Takes what the network totals already hold from `totals`, and sums the city days again for base
 * turnover and add-on figures, which the network days do not carry.
 */
function kpisOf(network: NetworkMonth): DirectorKpis {
  const { cities, days, totals, today } = network;
  const ofCities = cities.flatMap((city) => city.days);
  const { baseSum, addonSales, addonSalary, addonCompany } = sumsOf(ofCities).total;
  const { oborot, net, adExpense, expense, bonus, referralBonus, dirExpense } = totals;
  const totalExpense = adExpense + expense + bonus + referralBonus + dirExpense;
  // A percentage with one decimal: 12345 of 100000 gives 123.45, rounds to 123 and becomes 12.3.
  // Without positive turnover it is null, which avoids dividing by zero.
  const ofTurnover = (amount: number) => (oborot > 0 ? Math.round((amount * 1000) / oborot) / 10 : null);
  // Checks go into `averageDay` tenfold and the result is divided by ten below, so a whole 127
  // reads as 12.7. The two factors must change together.
  const tenChecksOn = ({ date }: DirectorDay) =>
    10 * sumOf(ofCities, (day) => (day.date === date ? day.checkCount : 0));
  return {
    oborot,
    baseOborot: baseSum,
    daysWithRevenue: days.filter((day) => day.oborot > 0).length,
    avgChecksPerDay: (averageDay(days, today, takenOn, tenChecksOn) ?? 0) / 10,
    chistaya: net,
    addonSales,
    addonSalary,
    addonCompany,
    adExpense,
    expense,
    bonus,
    referralBonus,
    dirExpense,
    totalExpense,
    ratios: {
      expenseToOborot: ofTurnover(totalExpense),
      adToOborot: ofTurnover(adExpense),
      marginAfterDir: ofTurnover(net - dirExpense),
      chistayaAfterDir: net - dirExpense,
    },
    forecast: forecastOf(network),
  };
}

/**
 * Flags past days on which somebody worked but no turnover was entered. The running day is exempt,
 * since its money may still come in.
 */
function gapsOf({ city, days }: CityMonth): DataFlag[] {
  const today = businessDate(city);
  return days
    .filter(({ date, exits, sum }) => date < today && exits > 0 && !sum)
    .map(({ date }) => ({ city: city.code, date }));
}

function capabilitiesOf(account: Account): DirectorCapabilities {
  const writes = isApprover(account) && !account.rights.read_only_admin;
  return { canAssignCityLeader: writes, canMarkLeaderSalary: writes };
}

/**
 * Assembles the whole reply. The split must be settled before the days, because each day divides
 * its money by it; totals, averages and KPIs are then derived from those days.
 */
export function directorMonth({ world, account }: { world: World; account: Account }, month: string): DirectorMonth {
  const everyCity = citiesOfMonths(world).map((city) => ({ city, days: cityDays(city, month) }));
  // Only these cities enter the sums, the KPIs and the plan. The others still get their row in
  // `byCity` and their data flags.
  const cities = everyCity.filter(({ city }) => isInNetworkCurrency(city));
  const balances = balancesIn(world, month);
  const sharing = sharingOf(world, month);
  // Somebody who shares nothing of the month, but was paid in it or is still owed, has a place beside the others.
  const beside = balances.filter(
    ({ key, paid, balance }) => (paid || balance) && !sharing.some((partner) => partner.key === key),
  );
  // People from `beside` come after the sharing partners, and the filter above keeps a key from
  // appearing twice.
  const split = splitOf([...sharing, ...beside.map(({ key, label, pct }) => ({ key, label, pct }))]);
  const days = datesOfMonth(month).map((date) => networkDay(world, date, cities, split));
  // Sorting ISO dates as text puts the earliest first. With no city in the network currency
  // `today` is an empty string, which sorts before every date.
  const [today = ""] = cities.map(({ city }) => businessDate(city)).sort();
  // A partner field that a day lacks counts as 0, so the sum never turns into NaN.
  const totals = figuresBy(split.partners, (figure) => sumOf(days, (day) => day[figure] ?? 0));
  const averageOf = (figure: keyof DirectorFigures) => averageDay(days, today, takenOn, (day) => day[figure] ?? 0) ?? 0;
  const currencies = [...new Set(world.cities.map(({ currencyCode }) => currencyCode))];
  // The settlement entries are keyed by partner and drop label and percentage, which `split`
  // already carries.
  return {
    ok: true,
    month,
    days,
    totals,
    averages: figuresBy(split.partners, averageOf),
    byCity: byTurnover(everyCity.map(cityRow)),
    cities: cities.map(({ city }) => city.code),
    kpis: kpisOf({ month, cities, days, totals, today }),
    settlement: Object.fromEntries(balances.map(({ key, label: _label, pct: _pct, ...entry }) => [key, entry])),
    split,
    dataFlags: everyCity.flatMap(gapsOf),
    mixedCurrency: currencies.length > 1,
    currencies,
    capabilities: capabilitiesOf(account),
  };
}
