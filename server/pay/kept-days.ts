// The people's figures of closed days that nobody has opened. Two years of a large network are nearly two million
// rows, so they are kept as bare numbers.
import { oncePerRecord } from "../../lib/once";
import type { City } from "../ground/world";
import { openedDay, peekDay } from "../workday/days";
import type { Day } from "../workday/records";
import { blankPersonDay, type PersonDay, personKey, shareOutDay } from "./day-people";
import { FIGURES, type Person } from "./payout";

interface KeptDay {
  people: Person[];
  /** For each of the people in turn, their `FIGURES`. */
  numbers: Int32Array;
}

const keptDays = oncePerRecord((_city: City) => new Map<string, KeptDay>());
/** One record for a person, however many days name them. */
const knownPeople = oncePerRecord((_city: City) => new Map<string, Person>());

function pack(city: City, rows: readonly PersonDay[]): KeptDay {
  const numbers = new Int32Array(rows.length * FIGURES.length);
  let place = 0;
  const people = rows.map((row) => {
    for (const figure of FIGURES) numbers[place++] = row[figure];
    const person = knownPeople(city).get(personKey(row)) ?? { employeeId: row.employeeId, name: row.name };
    knownPeople(city).set(personKey(row), person);
    return person;
  });
  return { people, numbers };
}

function unpack({ people, numbers }: KeptDay, date: string, employeeId?: string): PersonDay[] {
  return people.flatMap((person, index) => {
    if (employeeId && person.employeeId !== employeeId) return [];
    const row = blankPersonDay(person, date, true);
    let place = index * FIGURES.length;
    for (const figure of FIGURES) row[figure] = numbers[place++] ?? 0;
    return row;
  });
}

/** The day's rows. They are kept while nobody can change them. */
export function shareOutAndKeep(day: Day): PersonDay[] {
  const { city, date, closedWith } = day;
  const rows = shareOutDay(day);
  if (closedWith && !openedDay(city, date)) keptDays(city).set(date, pack(city, rows));
  return rows;
}

/** The rows are the caller's own to change. With an employee's id there may be none but theirs. */
export function sharedOutOn(city: City, date: string, employeeId?: string): { isClosed: boolean; rows: PersonDay[] } {
  const kept = !openedDay(city, date) && keptDays(city).get(date);
  if (kept) return { isClosed: true, rows: unpack(kept, date, employeeId) };
  const day = peekDay(city, date);
  return { isClosed: day.closedWith !== undefined, rows: shareOutAndKeep(day) };
}
