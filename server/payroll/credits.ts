// What somebody got too much for one period counts for the next that they are owed. No payout is changed for it: the credit
// stands beside them, once below zero and once above.
import type { PaidPeriod, PayoutCredits } from "../../contracts/payroll";
import { addMonthsIso, type Period, payrollRange } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { dottedDate } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { oncePerRecord } from "../../lib/once";
import { newId } from "../ground/records";
import type { City, Employee } from "../ground/world";
import { awardsOf } from "../pay/awards";
import { type Balance, type Credit, creditsByGroup } from "../pay/even-out";
import { totalOf } from "../pay/payout";
import { otherCitiesOf } from "../pay/people";
import { isPartOf } from "../summary/periods";
import { businessDate, daysOpened } from "../workday/days";
import { openPayIn } from "./open-days";
import { payeesOf } from "./payees";
import { knownPayouts, type Payout, payeeName, payoutsOf, totalPaid } from "./records";

/**
 * Of a decade, or of the payouts for a whole month. Nothing is earned for a month beside its decades, so these are all surplus,
 * which pays the decades: 9 000 ₽ for July settle 4 000 of its first and 5 000 of its second.
 */
interface PeriodBalance extends Balance, Period {
  city: City;
  /** What was paid for closed days that are open again. Until they are closed it looks like a surplus, and is none. */
  openPaid: number;
}

/** By name. Pay is in whole units, but a payout may have hundredths: nobody is asked for those. */
function balancesIn(city: City, month: string, planned: readonly Payout[]): Map<string, PeriodBalance[]> {
  const balances = new Map<string, PeriodBalance[]>();
  const partsOf = (name: string) => balances.get(nameKey(name)) ?? [];
  function balanceOf({ from, to }: Period, owed: number, surplus: number, openPay: number): PeriodBalance {
    const openPaid = Math.max(0, Math.min(surplus, openPay));
    return { city, from, to, owed: owed + openPaid, openPaid };
  }
  for (const period of ["1", "2", "3"].map((decade) => payrollRange(month, decade))) {
    const openPay = openPayIn(city, period);
    for (const { name, days, payouts } of payeesOf(city, period, planned)) {
      const owed = Math.round(totalOf(days).payout - totalPaid(payouts));
      balances.set(nameKey(name), [...partsOf(name), balanceOf(period, owed, -owed, openPay(name))]);
    }
  }
  const whole = payrollRange(month, "month");
  const openPay = openPayIn(city, whole);
  for (const { name, payouts } of payeesOf(city, whole, planned)) {
    if (!payouts.length) continue;
    const [decades, paid] = [partsOf(name), Math.round(totalPaid(payouts))];
    const owed = sumOf(decades, (decade) => decade.owed);
    const restOfOpen = openPay(name) - sumOf(decades, ({ openPaid }) => openPaid);
    const ofMonth = balanceOf(whole, -paid, paid - Math.max(0, owed), restOfOpen);
    // First, for it pays the decades before one's surplus makes up for another.
    balances.set(nameKey(name), [ofMonth, ...decades]);
  }
  return balances;
}

/** Those in which somebody has changed or paid anything. In all others everybody got what they had earned. */
function touchedMonths(city: City): string[] {
  const dates = [
    ...daysOpened(city).map(({ date }) => date),
    ...awardsOf(city).map(({ date }) => date),
    ...knownPayouts(city).flatMap(({ clientKey, from }) => (clientKey === undefined ? [] : from)),
  ];
  return dates.map((date) => date.slice(0, 7));
}

function monthsOf({ from, to }: Period): string[] {
  const month = from.slice(0, 7);
  return month < to.slice(0, 7) ? [month, ...monthsOf({ from: `${addMonthsIso(month, 1)}-01`, to })] : [month];
}

/** Where somebody worked who has moved here since, in the same money. A row that a namesake has there is not theirs. */
function formerCities(city: City, name: string): City[] {
  const isNamed = ({ fullName }: Employee) => nameKey(fullName) === nameKey(name);
  const [card, namesake] = city.employees.filter(isNamed);
  if (!card || namesake) return [];
  return otherCitiesOf(city, card.id).filter((other) => !other.employees.some(isNamed));
}

/** A month's row sets its surplus against its own pay, so only what is then left counts for other months: else both would take it off. */
function creditsBetween(months: readonly PeriodBalance[][]): Credit<PeriodBalance>[] {
  return creditsByGroup(
    months,
    months.flat().sort((one, other) => (one.from < other.from ? -1 : 1)),
  );
}

/** A payout for a whole month pays its decades, the oldest first. */
const isOfWholeMonth = ({ from, to }: Credit<PeriodBalance>) => from.city === to.city && isPartOf(from, to);

/**
 * By name, with what counts for the period and for earlier ones that are not paid in full yet. What is paid for a month pays its
 * later decades, too.
 */
function creditsUpTo(city: City, period: Period, planned: readonly Payout[] = []) {
  const balances = oncePerRecord((each: City) => {
    const months = new Set([...touchedMonths(each), ...monthsOf(period)]);
    return [...months].sort().map((month) => balancesIn(each, month, each === city ? planned : []));
  });
  return (name: string) => {
    // What a former city still owes is made up for first, so that both do not take the same surplus off.
    const months = [...formerCities(city, name), city].flatMap((each) =>
      balances(each).map((month) => month.get(nameKey(name)) ?? []),
    );
    const credits = creditsBetween(months).filter((credit) => credit.to.from <= period.to || isOfWholeMonth(credit));
    return { parts: months.flat(), credits };
  };
}

const periodSeenFrom = (city: City, { from, to, city: paidIn }: PeriodBalance): PaidPeriod => ({
  from,
  to,
  ...(paidIn !== city && { city: paidIn.title }),
});

/** By name, what is taken off the period's own pay, and for which others that had been paid. */
export function settledBeside(city: City, period: Period) {
  const isOwn = (part: PeriodBalance) => part.city === city && isPartOf(period, part);
  const creditsOf = creditsUpTo(city, period);
  return (name: string) => {
    const { parts, credits } = creditsOf(name);
    const beside = credits.filter(({ from, to }) => isOwn(to) && !isOwn(from));
    const taken = beside.filter((credit) => !isOfWholeMonth(credit));
    // One surplus may be taken off several decades of a month.
    const overpaid = new Set(taken.map(({ from }) => from));
    return {
      paidWithMonth: sumOf(beside.filter(isOfWholeMonth), ({ amount }) => amount),
      surplusBeside: sumOf(taken, ({ amount }) => amount),
      surplusPeriods: [...overpaid].map((part) => periodSeenFrom(city, part)),
      openPaid: sumOf(parts.filter(isOwn), (part) => part.openPaid),
    };
  };
}

/**
 * For which other periods a payout would count: at once for earlier ones, and for those that have been worked since it is taken
 * off their own payout. One that an earlier surplus has made up for needs nothing of it.
 */
export function creditsFrom(city: City, planned: Payout): PayoutCredits {
  const isOwn = (part: PeriodBalance) => part.city === city && isPartOf(planned, part);
  const [, to = planned.to] = [planned.to, businessDate(city)].sort();
  const untilToday = { from: planned.from, to };
  const before = creditsUpTo(city, untilToday)(planned.name);
  const { parts, credits } = creditsUpTo(city, untilToday, [planned])(planned.name);
  const countedFor = (part: PeriodBalance, all: typeof credits) =>
    sumOf(all, ({ to, amount }) => (to.city === part.city && to.from === part.from && to.to === part.to ? amount : 0));
  return {
    credits: parts.flatMap((part) => {
      const amount = countedFor(part, credits) - countedFor(part, before.credits);
      return amount > 0 && !isOwn(part) ? { ...periodSeenFrom(city, part), amount } : [];
    }),
    openPaid: sumOf(parts.filter(isOwn), (part) => part.openPaid),
    overpaid: sumOf(parts, ({ owed }) => Math.max(0, -owed)) - sumOf(credits, ({ amount }) => amount),
  };
}

/** Once somebody is paid, what they were paid less for is made up for. Answers the entries that say so, each with its city. */
export function bookCredits(city: City, payout: Payout): { city: City; payout: Payout }[] {
  const { name, paidAt, paidByName, isShared, employeeId } = payout;
  const facts = { employeeId, name, paidAt, paidByName, isShared };
  function book({ city: own, from, to }: PeriodBalance, amount: number, beside: Period, note: string) {
    const creditBeside = { from: beside.from, to: beside.to };
    const entry = { id: newId(city.world), ...facts, from, to, amount, note, creditBeside };
    payoutsOf(own, from.slice(0, 7)).push(entry);
    return { city: own, payout: entry };
  }
  const { credits } = creditsUpTo(city, payout)(payeeName(city, payout));
  return credits.flatMap((credit) => {
    if (isOfWholeMonth(credit)) return [];
    const { from, to, amount } = credit;
    const textOf = (part: PeriodBalance) =>
      `${dottedDate(part.from)} — ${dottedDate(part.to)}${from.city === to.city ? "" : ` · ${part.city.title}`}`;
    return [
      book(from, -amount, to, `Переплата зачтена за ${textOf(to)}`),
      book(to, amount, from, `Зачтена переплата за ${textOf(from)}`),
    ];
  });
}
