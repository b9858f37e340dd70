// What people have worked, added up once for each month: a read over years would otherwise go through two million rows. Only
// days that nobody has opened since the server's start are in these sums, for only they cannot have changed.
import type { Period } from "../../lib/domain/calendar";
import { groupedBy } from "../../lib/grouped";
import { forTheSame, oncePerRecord } from "../../lib/once";
import type { City } from "../ground/world";
import { seededDates } from "../seed/history";
import { openedDay } from "../workday/days";
import { type PersonDay, personKey } from "./day-people";
import { sharedOutOn } from "./kept-days";
import { type Person, type PersonFigures, totalOf } from "./payout";

/** A date on which somebody went out, with what the boards need beside its sums. */
export type WorkedDay = Pick<PersonDay, "date" | "revenue" | "minutes" | "checkCount" | "checkSum">;

interface PersonWork {
  person: Person;
  figures: PersonFigures;
  /** Oldest first. */
  days: readonly WorkedDay[];
}

interface UntouchedWork {
  /** For each of the dates. One on which nobody went out was never closed. */
  isClosedOn: ReadonlyMap<string, boolean>;
  /** By `personKey`: the closed days, without postings and awards, which come and go. */
  people: ReadonlyMap<string, PersonWork>;
}

const NOTHING: UntouchedWork = { isClosedOn: new Map(), people: new Map() };

function workedDay({ date, revenue, minutes, checkCount, checkSum }: PersonDay): WorkedDay {
  return { date, revenue, minutes, checkCount, checkSum };
}

function addUp(city: City, dates: readonly string[]): UntouchedWork {
  const days = dates.map((date) => ({ date, ...sharedOutOn(city, date) }));
  const rows = days.flatMap((day) => (day.isClosed ? day.rows : []));
  const people = [...groupedBy(rows, personKey)].map(([key, own]): [string, PersonWork] => {
    const { employeeId = "", name = "" } = own[0] ?? {};
    const worked = own.filter(({ exits }) => exits > 0).map(workedDay);
    return [key, { person: { employeeId, name }, figures: totalOf(own), days: worked }];
  });
  return { isClosedOn: new Map(days.map(({ date, isClosed }) => [date, isClosed])), people: new Map(people) };
}

function join(months: readonly UntouchedWork[]): UntouchedWork {
  const parts = months.flatMap(({ people }) => [...people.values()]);
  const people = [...groupedBy(parts, ({ person }) => personKey(person))].map(([key, own]): [string, PersonWork] => {
    const { employeeId = "", name = "" } = own[0]?.person ?? {};
    const figures = totalOf(own.map((work) => work.figures));
    return [key, { person: { employeeId, name }, figures, days: own.flatMap(({ days }) => days) }];
  });
  return {
    isClosedOn: new Map(months.flatMap(({ isClosedOn }) => [...isClosedOn])),
    people: new Map(people),
  };
}

const workKnownIn = oncePerRecord((_city: City) => ({
  months: new Map<string, UntouchedWork>(),
  /** The whole history is what is asked for again and again. */
  join: forTheSame((...months: UntouchedWork[]) => join(months)),
}));

/** Of the months whose unopened days all lie within the period. The caller counts the period's other days by itself. */
export function untouchedWork(city: City, { from, to }: Period): UntouchedWork {
  const known = workKnownIn(city);
  const untouched = seededDates(city).filter((date) => date < city.seed.today && !openedDay(city, date));
  const months = [...groupedBy(untouched, (date) => date.slice(0, 7))].flatMap(([month, dates]) => {
    if (!dates.every((date) => from <= date && date <= to)) return [];
    const last = known.months.get(month);
    const isSame = last?.isClosedOn.size === dates.length && dates.every((date) => last.isClosedOn.has(date));
    const work = isSame ? last : addUp(city, dates);
    known.months.set(month, work);
    return work;
  });
  // `join` remembers its last answer, that of the whole history. A read of one month must not push it out.
  const [only = NOTHING] = months;
  return months.length > 1 ? known.join(...months) : only;
}
