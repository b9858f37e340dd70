// People's figures over a period. These reads keep no days, so they may span the whole history.
//
//   const days = daysOfEmployee(city, id, period);      // a breakdown; totalOf(days) is its total
//   const board = sumsByPerson(city, period);           // a leaderboard, also over years
//   const team = totalsByPerson(city, period);          // the same with all figures of each day
//   const today = peopleOn(city, businessDate(city));   // also while the day is open
import type { Period } from "../../lib/domain/calendar";
import { groupedBy } from "../../lib/grouped";
import type { City } from "../ground/world";
import { seededPeople } from "../seed/history";
import { type Card, cardOf } from "../team/cards";
import { daysOpened, knownDates, openedDay } from "../workday/days";
import { type Award, awardsOf } from "./awards";
import { blankPersonDay, type PersonDay, personKey } from "./day-people";
import { sharedOutOn } from "./kept-days";
import { untouchedWork, type WorkedDay } from "./months";
import { noFigures, type Person, type PersonFigures, payoutOf, totalOf } from "./payout";
import { duelPostingsOf } from "./postings";

interface Counting {
  /** Money is owed for closed days only, so open ones are left out unless this is set. */
  withOpenDays?: boolean;
}

interface PersonTotal extends Person, PersonFigures {
  /** Oldest first. */
  days: PersonDay[];
}

export interface PersonSums extends Person, PersonFigures {
  /** Only those with a shift, oldest first. */
  days: readonly WorkedDay[];
}

/**
 * Everybody who worked or earned on the date, whether the day is closed or not. Without awards. With an employee's id
 * the others may be left out.
 */
export function peopleOn(city: City, date: string, employeeId?: string): PersonDay[] {
  const { isClosed, rows } = sharedOutOn(city, date, employeeId);
  for (const posting of duelPostingsOf(city)) {
    if (posting.date !== date) continue;
    const known = rows.find((row) => personKey(row) === personKey(posting));
    const row = known ?? blankPersonDay(posting, date, isClosed);
    if (!known) rows.push(row);
    row.duelAdjustment += posting.amount;
  }
  for (const row of rows) row.payout = payoutOf(row);
  return rows;
}

function awardsWithin(city: City, { from, to }: Period): Award[] {
  return awardsOf(city).filter(({ date }) => from <= date && date <= to);
}

/** An award does not wait for its day to close: it gets a row of its own where the day gives none. */
function withAwards(city: City, period: Period, rows: PersonDay[]): PersonDay[] {
  for (const award of awardsWithin(city, period)) {
    const known = rows.find((row) => row.date === award.date && personKey(row) === personKey(award));
    const row = known ?? blankPersonDay(award, award.date, true);
    if (!known) rows.splice(rows.findLastIndex(({ date }) => date <= award.date) + 1, 0, row);
    row.bonus += award.amount;
    row.payout = payoutOf(row);
  }
  return rows;
}

/** A day that is not in memory is as its seed makes it: closed if it lies before the server's start, else never closed. */
function countedDates(city: City, period: Period, { withOpenDays }: Counting = {}): string[] {
  return knownDates(city, period).filter((date) => {
    const opened = openedDay(city, date);
    return withOpenDays || (opened ? opened.closedWith : date < city.seed.today);
  });
}

/** A row per person and date, oldest first, with the awards in `bonus`. */
export function personDays(city: City, period: Period, counting?: Counting, employeeId?: string): PersonDay[] {
  const rows = countedDates(city, period, counting).flatMap((date) =>
    peopleOn(city, date, employeeId).filter(({ isClosed }) => isClosed || counting?.withOpenDays),
  );
  return withAwards(city, period, rows);
}

export function daysOfEmployee(city: City, employeeId: string, period: Period, counting?: Counting): PersonDay[] {
  if (!employeeId) return [];
  return personDays(city, period, counting, employeeId).filter((row) => row.employeeId === employeeId);
}

/** Work in two cities on one date makes one day, and one exit. Oldest first. */
function oneRowPerDate(days: readonly PersonDay[]): PersonDay[] {
  const byDate = new Map<string, PersonDay>();
  for (const day of days) {
    const other = byDate.get(day.date);
    const exits = Math.max(other?.exits ?? 0, day.exits);
    byDate.set(day.date, other ? { ...day, ...totalOf([other, day]), exits } : day);
  }
  return [...byDate.values()].sort((one, other) => (one.date < other.date ? -1 : 1));
}

function mayHaveEarnedIn(city: City, employeeId: string): boolean {
  return (
    seededPeople(city).some(({ id }) => id === employeeId) ||
    awardsOf(city).some((award) => award.employeeId === employeeId) ||
    daysOpened(city).some(({ shifts }) =>
      shifts.some(({ fields: { employee_id, trainee_employee_id, referrer_employee_id } }) =>
        [employee_id, trainee_employee_id, referrer_employee_id].includes(employeeId),
      ),
    )
  );
}

/** Where else they may have worked, before a move or beside it. */
export function placesBeside(city: City, employeeId: string): City[] {
  return city.world.cities.filter((other) => other !== city && mayHaveEarnedIn(other, employeeId));
}

/** Those of them whose money can be added to this city's. */
export function otherCitiesOf(city: City, employeeId: string): City[] {
  return placesBeside(city, employeeId).filter(({ currencyCode }) => currencyCode === city.currencyCode);
}

/** For the person's own eyes: who has moved to another city is still owed what they earned before. In one currency. */
export function daysInEveryCity(card: Card, period: Period, counting?: Counting): PersonDay[] {
  const { id } = card.employee;
  const cities = [card.city, ...otherCitiesOf(card.city, id)];
  return oneRowPerDate(cities.flatMap((city) => daysOfEmployee(city, id, period, counting)));
}

/** The name on the person's card, wherever that is now. */
function presentNames(city: City): (person: Person) => string {
  // Nearly everybody is still in the city, and the whole network is long to search.
  const ownCards = new Map(city.employees.map((employee) => [employee.id, employee]));
  return ({ employeeId, name }) =>
    (ownCards.get(employeeId) ?? cardOf(city.world, employeeId)?.employee)?.fullName ?? name;
}

/**
 * Largest takings first, under the name on the person's card. Across the network take it city by city and let go of
 * each `days` before the next.
 */
export function totalsByPerson(city: City, period: Period, counting?: Counting): PersonTotal[] {
  const nameOf = presentNames(city);
  const totals = [...groupedBy(personDays(city, period, counting), personKey).values()].flatMap((days) => {
    const [person] = days;
    return person ? { employeeId: person.employeeId, name: nameOf(person), ...totalOf(days), days } : [];
  });
  return totals.sort((first, second) => second.revenue - first.revenue);
}

/** Fast enough for years: months in which nobody has opened a day are added up once (`months.ts`). */
export function sumsByPerson(city: City, period: Period, counting?: Counting): PersonSums[] {
  const { isClosedOn, people: untouched } = untouchedWork(city, period);
  const people = new Map(
    [...untouched].map(([key, { person, figures, days }]) => [key, { person, parts: [figures], days }]),
  );
  function add(person: Person, figures: PersonFigures) {
    const own = people.get(personKey(person)) ?? { person, parts: [], days: [] };
    people.set(personKey(person), own);
    own.parts.push(figures);
    return own;
  }

  for (const { date, amount, ...person } of duelPostingsOf(city)) {
    if (isClosedOn.get(date)) add(person, { ...noFigures(), duelAdjustment: amount });
  }
  for (const award of awardsWithin(city, period)) add(award, { ...noFigures(), bonus: award.amount });
  // The ready sums hold closed days only. With `withOpenDays` the open ones among them are counted below.
  const isAddedUp = (date: string) => (counting?.withOpenDays ? isClosedOn.get(date) : isClosedOn.has(date));
  const others = countedDates(city, period, counting).filter((date) => !isAddedUp(date));
  for (const row of others.flatMap((date) => peopleOn(city, date))) {
    if (!row.isClosed && !counting?.withOpenDays) continue;
    const own = add(row, row);
    if (row.exits) own.days = own.days.toSpliced(own.days.findLastIndex(({ date }) => date < row.date) + 1, 0, row);
  }

  const nameOf = presentNames(city);
  const sums = [...people.values()].map(({ person, parts, days }) => {
    return { employeeId: person.employeeId, name: nameOf(person), ...totalOf(parts), days };
  });
  return sums.sort((first, second) => second.revenue - first.revenue);
}

/** One person's work in several cities. Two on one date make one day, and one exit. */
export function sumsTogether(all: readonly PersonSums[]): PersonFigures & Pick<PersonSums, "days"> {
  const byDate = new Map<string, WorkedDay>();
  for (const day of all.flatMap(({ days }) => days)) {
    const other = byDate.get(day.date) ?? { revenue: 0, minutes: 0, checkCount: 0, checkSum: 0 };
    byDate.set(day.date, {
      date: day.date,
      revenue: other.revenue + day.revenue,
      minutes: other.minutes + day.minutes,
      checkCount: other.checkCount + day.checkCount,
      checkSum: other.checkSum + day.checkSum,
    });
  }
  const days = [...byDate.values()].sort((one, other) => (one.date < other.date ? -1 : 1));
  return { ...totalOf(all), exits: days.length, days };
}
