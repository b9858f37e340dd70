// What somebody got too much for one period counts for the next that they are owed. No payout is changed for it: the credit
// stands beside them, once below zero and once above.
import type { SurplusBeside } from "../../contracts/payroll";
import { type Period, payrollRange } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { dottedDate } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { oncePerRecord } from "../../lib/once";
import { newId } from "../ground/records";
import type { City, Employee } from "../ground/world";
import { awardsOf } from "../pay/awards";
import { type Balance, type Credit, creditsAmong } from "../pay/even-out";
import { totalOf } from "../pay/payout";
import { otherCitiesOf } from "../pay/people";
import { daysOpened } from "../workday/days";
import { payeesOf } from "./payees";
import { knownPayouts, type Payout, payeeName, payoutsOf } from "./records";

/** Of a decade, or of a month for which somebody was paid as a whole. */
interface PeriodBalance extends Balance, Period {
  city: City;
}

const isInside = (part: Period, { from, to }: Period) => from <= part.from && part.to <= to;

/** By name. Pay is in whole units, but a payout may have hundredths: nobody is asked for those. */
function balancesIn(city: City, month: string): Map<string, PeriodBalance[]> {
  const balances = new Map<string, PeriodBalance[]>();
  const of = (name: string) => balances.get(nameKey(name)) ?? [];
  for (const period of ["1", "2", "3"].map((decade) => payrollRange(month, decade))) {
    for (const { name, days, payouts } of payeesOf(city, period)) {
      const owed = Math.round(totalOf(days).payout - sumOf(payouts, ({ amount }) => amount));
      balances.set(nameKey(name), [...of(name), { city, ...period, owed }]);
    }
  }
  // Nobody can tell how much of it was meant for which decade.
  const whole = payrollRange(month, "month");
  for (const payout of payoutsOf(city, month).filter((each) => isInside(whole, each))) {
    const name = payeeName(city, payout);
    const owed = Math.round(sumOf(of(name), (balance) => balance.owed) - payout.amount);
    balances.set(nameKey(name), [{ city, ...whole, owed }]);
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

/** Where somebody worked who has moved here since, in the same money. A row that a namesake has there is not theirs. */
function formerCities(city: City, name: string): City[] {
  const isNamed = ({ fullName }: Employee) => nameKey(fullName) === nameKey(name);
  const [card, namesake] = city.employees.filter(isNamed);
  if (!card || namesake) return [];
  return otherCitiesOf(city, card.id).filter((other) => !other.employees.some(isNamed));
}

/** A month's row sets its surplus against its own pay, so only what is then left counts for other months: else both would take it off. */
function creditsBetween(months: readonly PeriodBalance[][]): Credit<PeriodBalance>[] {
  const within = months.flatMap(creditsAmong);
  const counted = (part: PeriodBalance) =>
    sumOf(within, ({ from, to, amount }) => (to === part ? amount : from === part ? -amount : 0));
  const left = months.flat().map((part) => ({ ...part, owed: part.owed - counted(part) }));
  return [...within, ...creditsAmong(left.sort((one, other) => (one.from < other.from ? -1 : 1)))];
}

/** By name, what counts for the period and for earlier ones that are not paid in full yet. */
export function creditsUpTo(city: City, period: Period): (name: string) => Credit<PeriodBalance>[] {
  const balances = oncePerRecord((each: City) => {
    const months = new Set([...touchedMonths(each), period.from.slice(0, 7)]);
    return [...months].map((month) => balancesIn(each, month));
  });
  return (name) => {
    // What a former city still owes is made up for first, so that both do not take the same surplus off.
    const months = [...formerCities(city, name), city].flatMap((each) =>
      balances(each).map((month) => month.get(nameKey(name)) ?? []),
    );
    return creditsBetween(months).filter(({ to }) => to.from <= period.to);
  };
}

/** Of these, what is taken off the period's own pay, and for which others that had been paid. */
export function surplusBeside(credits: readonly Credit<PeriodBalance>[], city: City, period: Period): SurplusBeside {
  const isOwn = (part: PeriodBalance) => part.city === city && isInside(part, period);
  const taken = credits.filter(({ from, to }) => isOwn(to) && !isOwn(from));
  // One surplus may be taken off several decades of a month.
  const overpaid = new Set(taken.map(({ from }) => from));
  return {
    surplusBeside: sumOf(taken, ({ amount }) => amount),
    surplusPeriods: [...overpaid].map(({ from, to, city: paidIn }) => ({
      from,
      to,
      ...(paidIn !== city && { city: paidIn.title }),
    })),
  };
}

/** Once somebody is paid, what they were paid less for is made up for. Answers the entries that say so, each with its city. */
export function bookCredits(city: City, payout: Payout): { city: City; payout: Payout }[] {
  const { name, paidAt, paidByName, isShared, employeeId } = payout;
  const facts = { employeeId, name, paidAt, paidByName, isShared };
  function book({ city: own, from, to }: PeriodBalance, amount: number, note: string) {
    const entry = { id: newId(city.world), ...facts, from, to, amount, note };
    payoutsOf(own, from.slice(0, 7)).push(entry);
    return { city: own, payout: entry };
  }
  const credits = creditsUpTo(city, payout)(payeeName(city, payout));
  return credits.flatMap(({ from, to, amount }) => {
    const textOf = (part: PeriodBalance) =>
      `${dottedDate(part.from)} — ${dottedDate(part.to)}${from.city === to.city ? "" : ` · ${part.city.title}`}`;
    return [
      book(from, -amount, `Переплата зачтена за ${textOf(to)}`),
      book(to, amount, `Зачтена переплата за ${textOf(from)}`),
    ];
  });
}
