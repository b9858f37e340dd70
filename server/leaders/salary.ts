// A city leader's salary: the administrator's share of each day, with what the city's duels won or lost.
import type { LeaderSalaryDay } from "../../contracts/director";
import { datesOfMonth } from "../../lib/domain/calendar";
import { leaderPay } from "../../lib/domain/day-money";
import { sumOf } from "../../lib/domain/money";
import { groupedBy } from "../../lib/grouped";
import { oncePerRecord } from "../../lib/once";
import { type Duel, isLive, isOfCities, namesIn } from "../arena/duel";
import { duelsOn } from "../arena/records";
import { handoversOf } from "../cities/handovers";
import { leaderOf, leadershipOf } from "../cities/leaders";
import { type Booked, bookedOf, type Expense, expensesOf } from "../expenses/records";
import { seedExpenses } from "../expenses/seed";
import { cityRecords } from "../ground/records";
import type { Actor, City } from "../ground/world";
import { type Balance, balanceAfter, type Credit, creditsByGroup } from "../pay/even-out";
import { cityDuelAdjustment, seededCityDuelPostings } from "../pay/postings";
import { termsOn } from "../pay/terms";
import { daysBack, seededDates } from "../seed/history";
import { workOn } from "../summary/periods";
import { daysOpened, openedDay } from "../workday/days";
import { type DayWork, financeOf, workOf } from "../workday/finance";
import { agreedTerms } from "../workday/records";
import { seedDay } from "../workday/seed/days";
import { bookedBySeed, UNSENT_DAYS } from "../workday/seed/past";

/** All that was paid for one day, in whole units. Neither member follows a later change of the day. */
interface SalaryMark {
  amount: number;
  recipient: Actor;
}

type Obstacle =
  "day_open" | "active_city_duel_reservation" | "captain_missing" | "negative_salary_reconciliation" | "already_paid";

/** Whole units. */
interface Earned {
  base: number;
  /** What duels of cities won or lost. */
  duels: number;
  salary: number;
}

interface LeaderDay extends Earned, Balance {
  city: City;
  date: string;
  isClosed: boolean;
  mark?: SalaryMark;
  recipient?: Actor;
}

/** With what the recipient's other days make of it: whoever got too much for one is paid less for the next. */
export interface SettledDay extends LeaderDay {
  credits: Credit<LeaderDay>[];
  /** What is left to pay; below zero where there is nothing yet from which to take the surplus. */
  outstanding: number;
}

/** By date, those that somebody has made. `markOn` also knows the seeded ones. */
export const salaryMarksOf = cityRecords("leaders.salaryMarks", () => new Map<string, SalaryMark | undefined>());

const seededPostings = cityRecords("leaders.seededPostings", seededCityDuelPostings);

function earned(work: DayWork, duels: number, booked?: Booked): Earned {
  const base = leaderPay(financeOf(work, booked), "admin");
  return { base, duels, salary: base + duels };
}

function seededMark(city: City, date: string): SalaryMark | undefined {
  if (daysBack(city, date) <= UNSENT_DAYS) return undefined;
  const work = openedDay(city, date) ? workOf(seedDay(city, date)) : workOn(city, date);
  const duels = sumOf(seededPostings(city), (posting) => (posting.date === date ? posting.amount : 0));
  const amount = earned(work, duels, bookedBySeed(city, date)).salary;
  const recipient = work.closedWith?.leader;
  return recipient && amount > 0 ? { amount, recipient } : undefined;
}

const seededMarks = oncePerRecord((_city: City) => new Map<string, SalaryMark | undefined>());

export function markOn(city: City, date: string): SalaryMark | undefined {
  const seeded = seededMarks(city);
  if (!seeded.has(date)) seeded.set(date, seededMark(city, date));
  return salaryMarksOf(city).get(date) ?? seeded.get(date);
}

export function leaderDay(city: City, date: string): LeaderDay {
  const [work, mark] = [workOn(city, date), markOn(city, date)];
  const pay = earned(work, cityDuelAdjustment(city, { from: date, to: date }));
  const recipient = mark?.recipient ?? termsOn(city, date).leader;
  return { city, date, isClosed: work.isClosed, ...pay, mark, owed: pay.salary - (mark?.amount ?? 0), recipient };
}

function spentByDate(expenses: readonly Expense[]): Map<string, number> {
  const byDate = groupedBy(expenses, ({ date }) => date);
  return new Map([...byDate].map(([date, own]) => [date, bookedOf(own, []).expense]));
}

const seededSpending = oncePerRecord((city: City) => spentByDate(seedExpenses(city)));

/** Where a salary can differ from what was paid: whatever nobody has touched since the start was paid exactly. */
function unsettledDates(city: City): string[] {
  const [seeded, present] = [seededSpending(city), spentByDate(expensesOf(city))];
  const spent = [...seeded.keys(), ...present.keys()].filter((date) => seeded.get(date) !== present.get(date));
  const opened = daysOpened(city).map(({ date }) => date);
  return [...seededDates(city).slice(-UNSENT_DAYS - 1), ...salaryMarksOf(city).keys(), ...opened, ...spent];
}

function settled(day: LeaderDay, credits: readonly Credit<LeaderDay>[]): SettledDay {
  const own = credits.filter(({ from, to }) => from === day || to === day);
  return { ...day, credits: own, outstanding: balanceAfter(day, own) };
}

/** Cities in whose money the person is paid, and in which a day may be theirs: also where they were named by mistake. */
function citiesLedBy(accountId: number, { world, currencyCode }: City): City[] {
  const leadersOf = (city: City) => [
    leadershipOf(city).accountId,
    ...handoversOf(city).map(({ leader }) => leader?.id),
    ...daysOpened(city).map((day) => agreedTerms(day)?.leader?.id),
    ...[...salaryMarksOf(city).values()].map((mark) => mark?.recipient.id),
  ];
  return world.cities.filter((city) => city.currencyCode === currencyCode && leadersOf(city).includes(accountId));
}

/** With the credits of all its leaders, also among days of other months and cities. */
export function settledMonth(city: City, month: string): { days: SettledDay[]; credits: Credit<LeaderDay>[] } {
  const dates = datesOfMonth(month);
  const days = [...new Set([...dates, ...unsettledDates(city)])].map((date) => leaderDay(city, date));
  const people = [...new Set(days.flatMap(({ recipient }) => recipient?.id ?? []))];
  const credits = people.flatMap((id) => {
    const everywhere = citiesLedBy(id, city).flatMap((each) =>
      each === city ? [] : [...new Set(unsettledDates(each))].map((date) => leaderDay(each, date)),
    );
    // Corrections of paid days make up for each other first. Of the others the newest is paid first.
    const open = [...days, ...everywhere]
      .filter((day) => day.recipient?.id === id && day.isClosed && (day.owed < 0 || !obstacleTo(day)))
      .sort(
        (one, other) =>
          Number(!one.mark) - Number(!other.mark) ||
          (one.date < other.date ? 1 : one.date > other.date ? -1 : Number(one.city.id) - Number(other.city.id)),
      );
    // What a city's own pay leaves of a surplus is taken off their pay in another.
    return creditsByGroup([...groupedBy(open, (day) => day.city.id).values()], open);
  });
  return { days: days.slice(0, dates.length).map((day) => settled(day, credits)), credits };
}

function undecidedDuels({ city, date }: LeaderDay): Duel[] {
  return duelsOn(city, date).filter((duel) => isOfCities(duel) && isLive(duel));
}

/** Whoever leads a city that still earns is paid less there. From everybody else a surplus comes back as money. */
function comesBack(city: City, { id }: Actor): boolean {
  return !citiesLedBy(id, city).some((each) => !each.isArchived && leaderOf(each)?.id === id);
}

/** Why the day cannot be paid now, nor its surplus taken back. */
export function obstacleTo(day: LeaderDay): Obstacle | undefined {
  const { isClosed, owed, recipient } = day;
  if (!isClosed) return "day_open";
  if (undecidedDuels(day).length) return "active_city_duel_reservation";
  if (!recipient) return "captain_missing";
  if (owed < 0) return comesBack(day.city, recipient) ? undefined : "negative_salary_reconciliation";
  return owed ? undefined : "already_paid";
}

export function leaderSalaryDay(day: SettledDay): LeaderSalaryDay {
  const { city, date, salary, mark, owed, credits, outstanding, recipient } = day;
  const blockedReason = obstacleTo({ ...day, owed: outstanding });
  const duels = blockedReason === "active_city_duel_reservation" ? undecidedDuels(day) : [];
  return {
    date,
    salaryMinor: salary * 100,
    paidAmountMinor: (mark?.amount ?? 0) * 100,
    ...(mark && { reconciliationDeltaMinor: owed * 100 }),
    credits: credits.map(({ from, to, amount }) => {
      const isTaken = to.city === city && to.date === date;
      const beside = isTaken ? from : to;
      return {
        date: beside.date,
        amountMinor: (isTaken ? amount : -amount) * 100,
        ...(beside.city !== city && { city: beside.city.title }),
      };
    }),
    canMarkPaid: !blockedReason,
    paid: mark !== undefined,
    leaderName: recipient?.fullName ?? "",
    leaderId: recipient?.id,
    blockedReason,
    ...(duels.length > 0 && { blockedByDuels: duels.map(namesIn).join("; ") }),
  };
}
