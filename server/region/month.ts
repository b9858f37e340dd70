// A manager's month: their cities' own day figures, added up per currency.
import type { RegionalRole } from "../../contracts/network-today";
import type {
  RegionalCity,
  RegionalCurrencyBucket,
  RegionalFinance,
  RegionalMonthSummary,
  RegionalSalaryTransfer,
  RegionalShipmentMark,
} from "../../contracts/regional";
import type { MoneyFigures, MonthRest } from "../../contracts/summary";
import { datesOfMonth, dayAndMonth } from "../../lib/domain/calendar";
import { leaderPay } from "../../lib/domain/day-money";
import { sumOf } from "../../lib/domain/money";
import { holderOf, holdsCity, REGIONAL_ROLES } from "../cities/holders";
import { earnerOn, type Holding, holdingsIn, mayHaveEarned, salaryOf } from "../cities/regionals";
import { effectiveShares } from "../cities/shares";
import { type CityDay, cityDays } from "../director/city-month";
import type { Account, City, World } from "../ground/world";
import { paymentState, unsentOf } from "../summary/payments";
import { sumsOf, workOn } from "../summary/periods";
import type { DayMoney } from "../workday/finance";
import type { Region } from "./scope";

/**
 * One city's share of the month. `days` must follow the calendar from the first of the month
 * without gaps, because `monthSummary` reads it by place: `days[4]` is taken for the 5th.
 */
interface CityMonth {
  city: City;
  days: CityDay[];
  /** Only what goes to the manager. */
  holdings: Holding[];
}

export type RegionMonth = CityMonth[];

export function monthOf({ subject, cities }: Region, month: string): RegionMonth {
  return cities.map((city) => {
    const days = cityDays(city, month);
    // The holder is compared as an object and not by id, so `subject` must be the very account
    // that the holdings point to.
    return { city, days, holdings: holdingsIn(city, month, days).filter(({ holder }) => holder.account === subject) };
  });
}

/** What the subject has earned in cities that have left the region since: archived ones, and those that others hold now. */
export function earnedElsewhere({ world }: { world: World }, { subject, cities }: Region, month: string): RegionMonth {
  // A former city stays in if anything was earned or paid there. A payment without earnings
  // matters too, as it lowers the balance.
  const left = world.cities.filter((city) => !cities.includes(city) && mayHaveEarned(subject, city));
  return monthOf({ subject, cities: left }, month).filter(({ holdings }) =>
    holdings.some(({ salary, paid }) => salary || paid),
  );
}

/**
 * Renames the figures for the client and picks them one by one. The picking matters:
 * `dailyFinance` looks for any value that is not zero, and a date or another text carried along
 * would make every day pass.
 */
function financeIn(figures: MoneyFigures): RegionalFinance {
  const { sum, baseSum, addonSales, exits, photoSalary, traineeSalary, bonus, expense, adExpense } = figures;
  const { referralBonus, net, adminShare, regionalShare, regionalDirectorShare, penalty, transfer } = figures;
  return {
    oborot: sum,
    baseOborot: baseSum,
    addonSales,
    exits,
    photoSalary,
    traineeSalary,
    bonus,
    expense,
    adExpense,
    referralBonus,
    net,
    adminShare,
    regionalShare,
    regionalDirectorShare,
    penalty,
    transfer,
  };
}

/** In the order of the cities, so that the first is the first city's. */
function byCurrency<Item>(items: readonly Item[], cityOf: (item: Item) => City): [currencyCode: string, Item[]][] {
  // A set keeps the order in which values first came. Cities with the currencies X, Y, X give X
  // with the first and third city, then Y with the second.
  const currencies = new Set(items.map((item) => cityOf(item).currencyCode));
  return [...currencies].map((code) => [code, items.filter((item) => cityOf(item).currencyCode === code)]);
}

function dailyFinance(days: readonly CityDay[]): Record<string, RegionalFinance> {
  const entries = days.map((day) => [day.date, financeIn(day)] as const);
  // Days on which every figure is zero are left out, so the client must read a missing date as
  // zeros. A negative figure keeps its day.
  return Object.fromEntries(entries.filter(([, finance]) => Object.values(finance).some(Boolean)));
}

export function monthSummary(region: RegionMonth, month: string): RegionalMonthSummary {
  const currencies = byCurrency(region, ({ city }) => city);
  // `days`, `totals` and `kpis` are in the first city's currency alone, while `byCity` and
  // `currencyBuckets` cover the whole region. An empty region gives an empty list here and still a
  // full month of days.
  const [, counted] = currencies[0] ?? ["", []];
  const days = datesOfMonth(month).map((date, place) => ({
    date,
    ...financeIn(sumsOf(counted.flatMap((cityMonth) => cityMonth.days[place] ?? [])).total),
  }));
  const totals = financeIn(sumsOf(counted.flatMap((cityMonth) => cityMonth.days)).total);
  const daysWithRevenue = days.filter(({ oborot }) => oborot > 0).length;
  return {
    days,
    totals,
    kpis: { oborot: totals.oborot, chistaya: totals.net, daysWithRevenue },
    byCity: region.map(({ city, days: ownDays }) => ({
      city: city.code,
      title: city.title,
      currencyCode: city.currencyCode,
      dailyFinance: dailyFinance(ownDays),
    })),
    currencyBuckets: Object.fromEntries(
      currencies.map(([currencyCode, months]) => {
        const { sum, net, transfer } = sumsOf(months.flatMap((cityMonth) => cityMonth.days)).total;
        return [currencyCode, { currencyCode, oborot: sum, net, transfer }];
      }),
    ),
  };
}

/**
 * The percentages are the city's shares as `effectiveShares` gives them, but the salary comes from
 * the month's holdings. After a change of shares or hands one need not follow from the other.
 */
export function regionalCity({ city, days, holdings }: CityMonth, subject: Account): RegionalCity {
  const { code, id, title, currencyCode } = city;
  const shares = effectiveShares(city);
  return {
    code,
    id,
    title,
    currencyCode,
    opening: false,
    net: sumOf(days, ({ net }) => net),
    salary: salaryOf(holdings),
    salaryMode: "regional",
    salaryPct: shares.regional,
    adminPct: shares.admin,
    regionalPct: shares.regional,
    regionalAssigned: holdsCity(subject, city, "regional"),
    regionalDirectorAssigned: holdsCity(subject, city, "director"),
    regionalDirectorPct: shares.regionalDirector,
    regionalDirectorSalary: salaryOf(holdings, "director"),
  };
}

/**
 * The balance is what was earned less what was paid: 500 and 300 leave 200, and it turns negative
 * when more was paid than earned. Whether former cities count depends on the list passed in.
 */
export function salaryBuckets(region: RegionMonth): RegionalCurrencyBucket[] {
  return byCurrency(region, ({ city }) => city).map(([currencyCode, months]) => {
    const holdings = months.flatMap((cityMonth) => cityMonth.holdings);
    const [salary, paid] = [salaryOf(holdings), sumOf(holdings, (holding) => holding.paid)];
    return {
      currencyCode,
      salary,
      paid,
      balance: salary - paid,
      cities: months.length,
      regionalDirectorSalary: salaryOf(holdings, "director"),
      paidTotalsKnown: true,
    };
  });
}

/**
 * Two debts per currency. The company's is counted over the present cities, the leaders' also over
 * those that have left, so that a salary still owed there is not lost. A currency found only in
 * former cities has no present city to add to `company`.
 */
export function restOf(month: string, region: RegionMonth, elsewhere: RegionMonth): MonthRest[] {
  return salaryBuckets([...region, ...elsewhere]).map(({ currencyCode, balance }) => {
    const own = region.filter(({ city }) => city.currencyCode === currencyCode);
    return { month, currencyCode, company: sumOf(own, ({ city, days }) => unsentOf(city, days)), leaders: balance };
  });
}

export function shipmentMarks(region: RegionMonth): RegionalShipmentMark[] {
  return region.flatMap(({ city, days }) =>
    days.flatMap(({ date, transfer: amount }) => {
      const payment = workOn(city, date).payments.shipment;
      const { isMade: sent, outdatedAmount: sentAmount, receipt } = paymentState(payment, amount);
      const mark = { city: city.code, date, amount, sent, receipt, sentAmount, currencyCode: city.currencyCode };
      // A day with nothing due stays in the list if something was sent or a receipt is attached,
      // so a transfer whose amount has since fallen to zero remains visible.
      return amount || sent || receipt ? [mark] : [];
    }),
  );
}

/** Nothing for a day on which nothing is due and nothing was done. */
export function salaryTransfer(city: City, day: DayMoney, kind: RegionalRole): RegionalSalaryTransfer | undefined {
  const { date } = day;
  const amount = leaderPay(day, kind);
  // The recorded payment is held against the amount as it is reckoned now, so a later change of
  // the day's money can show up as an outdated payment.
  const { isMade: paid, outdatedAmount, receipt } = paymentState(workOn(city, date).payments[kind], amount);
  if (!amount && !paid && !receipt) return undefined;
  const row = { city: city.code, date, kind, amount, currencyCode: city.currencyCode };
  // Tested against undefined and not for truth, so an outdated amount of 0 still marks the payout
  // as invalidated.
  const marked = { paid, receipt, invalidated: outdatedAmount !== undefined, paidAmount: outdatedAmount };
  return { ...row, ...marked, ...(kind === "director" && { periodLabel: dayAndMonth(date) }) };
}

/**
 * The regional payouts of every city, whoever gets them: its days show them as made or not. A director's payouts are
 * shown to whom they are owed and to the city's director, and while it has none to whoever else holds it, or nobody would
 * see what is still owed. One that goes to somebody else, as from before the city changed hands, names them.
 */
export function salaryTransfers(region: RegionMonth, subject: Account): RegionalSalaryTransfer[] {
  return region.flatMap(({ city, days }) => {
    // Decides by the present holder whether payouts owed to others are shown. Regional ones are; a
    // director's are if the subject is the director or the city has none.
    const seesAll = (kind: RegionalRole) =>
      kind === "regional" || holdsCity(subject, city, kind) || !holderOf(city, kind).account;
    const seen = REGIONAL_ROLES.filter(seesAll);
    return days.flatMap((day) =>
      REGIONAL_ROLES.flatMap((kind) => {
        const payout = salaryTransfer(city, day, kind);
        if (!payout) return [];
        // Who earned it is asked for each day, so in a month when the city changed hands the
        // payouts go to different people.
        const { account, username } = earnerOn(city, day.date, kind);
        // The subject's own payout is returned before the check of `seen`, so it shows even where
        // the role is now somebody else's. It carries no `recipient`, which is how
        // `ownSalaryTransfers` picks it out.
        if (account === subject) return payout;
        return seen.includes(kind) ? { ...payout, recipient: account?.fullName ?? (username && `@${username}`) } : [];
      }),
    );
  });
}

/** Of cities that have left the region: the subject's own, whose sum the salary holds. */
export function ownSalaryTransfers(elsewhere: RegionMonth, subject: Account): RegionalSalaryTransfer[] {
  return salaryTransfers(elsewhere, subject).filter(({ recipient }) => recipient === undefined);
}
