// People's figures over a period. These reads keep no days, so they may span the whole history.
//
//   const days = daysOfEmployee(city, id, period);      // a breakdown; totalOf(days) is its total
//   const board = totalsByPerson(city, period);         // a leaderboard or a payroll
//   const today = peopleOn(city, businessDate(city));   // also while the day is open
import type { Period } from "../../lib/domain/calendar";
import type { City } from "../ground/world";
import { seededPeople } from "../seed/history";
import { type Card, cardOf } from "../team/cards";
import { daysOpened, knownDates } from "../workday/days";
import { awardsOf } from "./awards";
import { blankPersonDay, type PersonDay, personKey } from "./day-people";
import { sharedOutOn } from "./kept-days";
import { type Person, type PersonFigures, payoutOf, totalOf } from "./payout";
import { duelPostingsOf } from "./postings";

export interface Counting {
  /** Money is owed for closed days only, so open ones are left out unless this is set. */
  withOpenDays?: boolean;
}

export interface PersonTotal extends Person, PersonFigures {
  /** Oldest first. */
  days: PersonDay[];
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

/** An award does not wait for its day to close: it gets a row of its own where the day gives none. */
function withAwards(city: City, { from, to }: Period, rows: PersonDay[]): PersonDay[] {
  const awards = awardsOf(city).filter(({ date }) => from <= date && date <= to);
  for (const award of awards) {
    const known = rows.find((row) => row.date === award.date && personKey(row) === personKey(award));
    const row = known ?? blankPersonDay(award, award.date, true);
    if (!known) rows.splice(rows.findLastIndex(({ date }) => date <= award.date) + 1, 0, row);
    row.bonus += award.amount;
    row.payout = payoutOf(row);
  }
  return rows;
}

/** A row per person and date, oldest first, with the awards in `bonus`. */
export function personDays(city: City, period: Period, counting?: Counting, employeeId?: string): PersonDay[] {
  const rows = knownDates(city, period).flatMap((date) =>
    peopleOn(city, date, employeeId).filter(({ isClosed }) => isClosed || counting?.withOpenDays),
  );
  return withAwards(city, period, rows);
}

export function daysOfEmployee(city: City, employeeId: string, period: Period, counting?: Counting): PersonDay[] {
  if (!employeeId) return [];
  return personDays(city, period, counting, employeeId).filter((row) => row.employeeId === employeeId);
}

/** Work in two cities on one date makes one day, and one exit. Oldest first. */
export function oneRowPerDate(days: readonly PersonDay[]): PersonDay[] {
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

/**
 * Largest takings first, under the name on the person's card. Across the network take it city by city and let go of
 * each `days` before the next.
 */
export function totalsByPerson(city: City, period: Period, counting?: Counting): PersonTotal[] {
  const daysByPerson = new Map<string, { person: Person; days: PersonDay[] }>();
  for (const row of personDays(city, period, counting)) {
    const group = daysByPerson.get(personKey(row)) ?? { person: row, days: [] };
    group.days.push(row);
    daysByPerson.set(personKey(row), group);
  }
  // Nearly everybody is still in the city, and the whole network is long to search.
  const ownCards = new Map(city.employees.map((employee) => [employee.id, employee]));
  const totals = [...daysByPerson.values()].map(({ person: { employeeId, name }, days }) => {
    const card = ownCards.get(employeeId) ?? cardOf(city.world, employeeId)?.employee;
    return { employeeId, name: card?.fullName ?? name, ...totalOf(days), days };
  });
  return totals.sort((first, second) => second.revenue - first.revenue);
}
