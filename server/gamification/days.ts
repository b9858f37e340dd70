// A photographer's days as the game counts them. Nothing is stored, so a deleted check takes back all that it gave.
import { BUSINESS_DAY_START_HOUR } from "../../lib/domain/dates";
import { oncePerRecord } from "../../lib/once";
import type { City } from "../ground/world";
import { personKey, personNamed } from "../pay/day-people";
import type { Person } from "../pay/payout";
import { otherCitiesOf, peopleOn } from "../pay/people";
import { businessDate, knownDates, openedDay, peekDay } from "../workday/days";
import { activeChecks, type Check } from "../workday/records";

export interface GameDay {
  date: string;
  isClosed: boolean;
  /** As the workday has them: the checks, or what a manager typed over them. */
  revenue: number;
  checkCount: number;
  checkSum: number;
  bestCheck: number;
  /** The night's hours follow 23. Infinite without a check, and in the history, of which only totals are kept. */
  firstCheckHour: number;
}

export function ownKey(city: City, { employeeId, name }: Person): string {
  return personKey(personNamed(city, employeeId, name));
}

export function wholeHistory(city: City) {
  return { from: "", to: businessDate(city) };
}

export function emptyGameDay(date: string): GameDay {
  return { date, isClosed: false, revenue: 0, checkCount: 0, checkSum: 0, bestCheck: 0, firstCheckHour: Infinity };
}

function hourOf({ time }: Check): number {
  const hour = Number(time.slice(0, 2));
  return hour < BUSINESS_DAY_START_HOUR ? hour + 24 : hour;
}

function ownChecks(city: City, key: string, date: string): Check[] {
  const day = peekDay(city, date);
  const own = day.shifts.filter(
    ({ fields }) => ownKey(city, { employeeId: fields.employee_id, name: fields.employee_name }) === key,
  );
  return own.flatMap((shift) => activeChecks(day, shift));
}

function firstHourOf(city: City, date: string, checks: () => Check[]): number {
  return date < city.seed.today ? Infinity : Math.min(...checks().map(hourOf));
}

function countDay(city: City, key: string, date: string): GameDay | null {
  const row = peopleOn(city, date).find((each) => personKey(each) === key);
  if (!row?.exits) return null;
  const { isClosed, revenue, checkCount, checkSum, bestCheck } = row;
  const firstCheckHour = firstHourOf(city, date, () => ownChecks(city, key, date));
  return { date, isClosed, revenue, checkCount, checkSum, bestCheck, firstCheckHour };
}

/** By person and date. A day that nobody has opened cannot have changed. */
const untouchedDays = oncePerRecord((_city: City) => new Map<string, Map<string, GameDay | null>>());

function gameDaysIn(city: City, person: Person): GameDay[] {
  const key = ownKey(city, person);
  const kept = untouchedDays(city).get(key) ?? new Map<string, GameDay | null>();
  untouchedDays(city).set(key, kept);
  return knownDates(city, wholeHistory(city)).flatMap((date) => {
    if (openedDay(city, date)) return countDay(city, key, date) ?? [];
    if (!kept.has(date)) kept.set(date, countDay(city, key, date));
    return kept.get(date) ?? [];
  });
}

/** The days on which the person went out, oldest first. Whoever moves to another city takes them along. */
export function gameDaysOf(city: City, person: Person): GameDay[] {
  const [own, { employeeId }] = [gameDaysIn(city, person), personNamed(city, person.employeeId, person.name)];
  const others = employeeId ? otherCitiesOf(city, employeeId) : [];
  if (!others.length) return own;
  // A date that was worked in two cities counts as it was in this one.
  const elsewhere = others.flatMap((other) => gameDaysIn(other, { employeeId, name: person.name }));
  const byDate = new Map([...elsewhere, ...own].map((day) => [day.date, day]));
  const today = businessDate(city);
  return [...byDate.values()]
    .filter(({ date }) => date <= today)
    .sort((one, other) => (one.date < other.date ? -1 : 1));
}

/** The day as it stood before this check. */
export function withoutCheck(city: City, person: Person, day: GameDay, check: Check): GameDay {
  const others = ownChecks(city, ownKey(city, person), day.date).filter(({ id }) => id !== check.id);
  return {
    ...day,
    revenue: day.revenue - check.amount,
    checkCount: day.checkCount - 1,
    checkSum: day.checkSum - check.amount,
    bestCheck: Math.max(0, ...others.map(({ amount }) => amount)),
    firstCheckHour: firstHourOf(city, day.date, () => others),
  };
}
