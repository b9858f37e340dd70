// What the server holds of all that colleagues can change, as named facts, and which of them nobody can have meant.
import { sumOf } from "../../lib/domain/money";
import { planOf } from "../../server/day-plan/plans";
import { activeRows } from "../../server/day-plan/records";
import { expensesOf } from "../../server/expenses/records";
import { type AuditEvent, auditLog } from "../../server/ground/audit";
import { type City, utcTime, type World } from "../../server/ground/world";
import { leadsOf } from "../../server/hiring/records";
import { TEST_NOW } from "../../server/in-process";
import { knownPayouts } from "../../server/payroll/records";
import { tasksOf } from "../../server/tasks/records";
import { dayOf } from "../../server/workday/days";
import { activeChecks, type Day, liveShifts, type Shift } from "../../server/workday/records";
import { checksInQuestion, takingsWith } from "../../server/workday/takings";
import { factsOfOffice } from "./facts-office";
import { factsOfPeople } from "./facts-people";
import { isSpare, type Note } from "./person";

export type Facts = Record<string, unknown>;
/** Of what follows from a change and was decided by nobody. */
export const ANYTHING = "anything";

const DATES = ["2026-07-15", "2026-07-16", "2026-07-17"];

/** A record goes by the sum with which somebody entered it, whatever it was corrected to since; one from the seed, by its id. */
export function sumFact(world: World, kind: string, id: string): string {
  const entered = auditLog(world).find(({ ts, target, before }) => {
    return target.entityType === kind && target.entityId === id && !before && ts >= utcTime(TEST_NOW);
  });
  return entered ? `${kind} of ${Number(entered.after?.amountMinor) / 100}` : `${kind} ${id}`;
}

const shiftFact = (day: Day, { id }: Shift, what: string) => `${what} of shift ${id}, ${day.city.title}, ${day.date}`;

function datesOf(world: World): Day[] {
  return world.cities.slice(0, 3).flatMap((city) => DATES.map((date) => dayOf(city, date)));
}

const checksIn = (day: Day, shift: Shift) => sumOf(activeChecks(day, shift), ({ amount }) => amount);

function shiftById(world: World, id: string, factOf: (day: Day, shift: Shift) => Facts): Facts {
  for (const day of datesOf(world)) {
    const shift = day.shifts.find((each) => each.id === id);
    if (shift) return factOf(day, shift);
  }
  return {};
}

export const typedFact = (world: World, id: string, what: string, value: number): Facts =>
  shiftById(world, id, (day, shift) => ({ [shiftFact(day, shift, what)]: value }));

/** Checks go on moving the takings, so what was typed stands apart from them. The sum of the checks is no word of its own. */
export const takingsFact = (world: World, id: string, takings: number): Facts =>
  shiftById(world, id, (day, shift) => ({
    [shiftFact(day, shift, "typed takings")]: takings === checksIn(day, shift) ? 0 : takings,
  }));

/** Of takings that somebody calls right as they stand: what was added to them stays apart. */
export const agreedFact = (world: World, id: string): Facts =>
  shiftById(world, id, (day, shift) => {
    if (!checksInQuestion(day, shift)) return {};
    const onTop = activeChecks(day, shift).filter(({ id }) => !shift.typedTakings?.covers.has(id));
    const takings = shift.fields.revenue;
    const typed = takings === checksIn(day, shift) ? 0 : takings - sumOf(onTop, ({ amount }) => amount);
    return { [shiftFact(day, shift, "typed takings")]: typed };
  });

/** Whoever closes a day agrees to all of its takings that are still in question. */
export const agreedFacts = (world: World, city: string, date: string): Facts =>
  Object.assign(
    {},
    ...datesOf(world)
      .filter((day) => day.city.title === city && day.date === date)
      .flatMap((day) => liveShifts(day).map(({ id }) => agreedFact(world, id))),
  );

export const CARD_FIELDS = ["start_time", "end_time", "level_code", "location_name", "trainee_name"] as const;

export const cardFact = (world: World, id: string, field: (typeof CARD_FIELDS)[number], value: string): Facts =>
  shiftById(world, id, (day, shift) => ({ [shiftFact(day, shift, field)]: value }));

/** Whoever has not come has taught nobody on their first day. */
export const teachingFacts = (world: World): Facts =>
  Object.fromEntries(
    datesOf(world).flatMap((day) =>
      day.shifts.flatMap((shift) =>
        shift.fields.trainee_name ? [[shiftFact(day, shift, "trainee_name"), ANYTHING]] : [],
      ),
    ),
  );

/** Whoever has taken over a card may bring their own level. */
export const personFact = (world: World, id: string, name: string): Facts => ({
  ...shiftById(world, id, (day, shift) => ({ [shiftFact(day, shift, "person")]: name })),
  ...cardFact(world, id, "level_code", ANYTHING),
});

export const newShiftFact = (name: string): Facts => ({ [`shifts that ${name} was given`]: 1 });

export const closedFact = (city: string, date: string, isClosed: boolean): Facts => ({
  [`closed days: ${city}, ${date}`]: Number(isClosed),
});

export const isClosed = (world: World, city: string, date: string): boolean =>
  datesOf(world).some((day) => day.city.title === city && day.date === date && day.closedWith !== undefined);

const deletionFact = (id: string) => `deletions of shift ${id}`;

/** Its checks leave the money with it. */
export const deletedFacts = (world: World, id: string): Facts =>
  shiftById(world, id, (day) => ({
    [deletionFact(id)]: 1,
    ...Object.fromEntries(
      day.checks.flatMap((check) => (check.shiftId === id ? [[sumFact(world, "check", check.id), 0]] : [])),
    ),
  }));

/** What was on a deleted shift is nowhere any more. */
const isGone = (after: Facts, fact: string) => deletionFact(/ of shift (\S+),/.exec(fact)?.[1] ?? "") in after;

const seeded = new WeakMap<World, Set<string>>();

export function isSeeded(world: World, id: string): boolean {
  const ids = seeded.get(world) ?? new Set(datesOf(world).flatMap(({ shifts }) => shifts.map((shift) => shift.id)));
  seeded.set(world, ids);
  return ids.has(id);
}

export const issuedFact = (world: World, id: string, product: string, issued: number): Facts =>
  typedFact(world, id, `goods ${product} in the hands`, issued);

function factsOfCity(world: World, city: City, count: (name: string, amount?: number) => void): void {
  for (const { id, amount, deleted } of expensesOf(city)) if (!deleted) count(sumFact(world, "expense", id), amount);
  // Earlier months are made up when somebody opens them.
  for (const { amount, paidAt } of knownPayouts(city)) if (paidAt >= TEST_NOW) count(`payout of ${amount}`, amount);
  for (const { name, isFromNoShow } of leadsOf(city)) if (!isFromNoShow) count(`lead ${name}`);
}

export function factsOf(world: World): Facts {
  const facts = { ...factsOfPeople(world), ...factsOfOffice(world) };
  const count = (name: string, amount = 1) => {
    facts[name] = Number(facts[name] ?? 0) + amount;
  };
  for (const city of world.cities.slice(0, 3)) factsOfCity(world, city, count);
  for (const day of datesOf(world)) {
    for (const { id, amount } of activeChecks(day)) count(sumFact(world, "check", id), amount);
    for (const { id, cancelled, fields } of day.shifts) {
      if (cancelled) facts[deletionFact(id)] = 1;
      // Whose card went to somebody else gets a shift by their next check.
      if (!isSeeded(world, id) && isSpare(fields.employee_name))
        for (const fact of Object.keys(newShiftFact(fields.employee_name))) count(fact);
    }
    for (const shift of liveShifts(day)) {
      if (isSeeded(world, shift.id)) {
        facts[shiftFact(day, shift, "person")] = shift.fields.employee_name;
        for (const field of CARD_FIELDS) facts[shiftFact(day, shift, field)] = shift.fields[field];
      }
      const { typedTakings: typed, fields } = shift;
      count(shiftFact(day, shift, "typed takings"), typed?.amount ?? fields.revenue - checksIn(day, shift));
      // Some write of a check has left the takings behind.
      const due = typed ? takingsWith(typed, activeChecks(day, shift)) : fields.revenue;
      count(shiftFact(day, shift, "takings that are not due"), fields.revenue - due);
      count(shiftFact(day, shift, "bonus"), shift.fields.bonus);
      for (const [product, issued] of shift.issued)
        count(shiftFact(day, shift, `goods ${product} in the hands`), issued);
      for (const { lines, voided } of shift.sales) {
        const sum = sumOf(lines, (line) => line.line_total_minor) / 100;
        if (!voided) count(`add-on sale of ${sum}`, sum);
      }
    }
    count(`cash of ${day.city.title}, ${day.date}`, day.report?.cash);
    Object.assign(facts, closedFact(day.city.title, day.date, day.closedWith !== undefined));
    for (const { id, targetMinor } of activeRows(planOf(day.city, day.date)))
      count(`target of row ${id}`, targetMinor / 100);
  }
  for (const { title } of tasksOf(world)) count(`task ${title}`);
  return facts;
}

/** Sums of colleagues that somebody has replaced by their own without ever having seen them. */
export function overwrittenUnseen(
  events: readonly AuditEvent[],
  people: readonly { login: string; knows: ReadonlySet<number> }[],
): string[] {
  const changes = events.flatMap(({ ts, actor, entity, entityId, before, after }) =>
    Object.entries(after ?? {}).flatMap(([name, now]) => {
      const change = { ts, who: actor.login, what: `${entity} ${entityId} ${name}`, was: Number(before?.[name]) / 100 };
      return name.endsWith("Minor") && before?.[name] !== now ? { ...change, now: Number(now) / 100 } : [];
    }),
  );
  return changes.flatMap(({ ts, who, what, was, now }, place) => {
    const theirs = changes.slice(0, place).findLast((earlier) => earlier.what === what);
    const knows = people.find(({ login }) => login === who)?.knows;
    // What follows from another sum, such as a total, was typed by nobody, and nor is the 0 with which a shift begins.
    if (!theirs?.now || theirs.who === who || !knows?.has(now) || knows.has(was) || knows.has(theirs.now)) return [];
    return `${what}: at ${ts} ${who} put ${now} over the ${was} of ${theirs.who}, and had not seen it`;
  });
}

/** What was typed on a card that a colleague has deleted meanwhile becomes a shift of its own. */
const isLeftOver = (after: Facts, notes: readonly Note[], fact: string) =>
  notes
    .flatMap(({ meant }) => meant.flatMap(Object.entries))
    .some(([name, value]) => isGone(after, name) && (value === after[fact] || fact in newShiftFact(String(value))));

export interface Difference {
  fact: string;
  before: unknown;
  found: unknown;
  notes: Note[];
}

/** With what a new record begins, nobody has decided. */
const BEGINNING = /^(status|comment|time|phone) of /;

/**
 * A value may stand unless another one was begun after it was told to be saved, and was told to be saved, too. What somebody
 * meant before their own last word may not, though it had to wait.
 */
export function differences(before: Facts, after: Facts, notes: Note[]): Difference[] {
  const names = new Set([before, after, ...notes.flatMap(({ meant }) => meant)].flatMap((facts) => Object.keys(facts)));
  return [...names].flatMap((fact) => {
    const about = notes.filter(({ meant }) => meant.some((facts) => fact in facts));
    const sure = about.filter(({ told }) => told === "saved");
    const lastSure = Math.max(0, ...sure.map(({ begun }) => begun));
    const standing = about.filter(
      ({ who, begun, ended }) => ended >= lastSure && !sure.some((each) => each.who === who && each.begun > begun),
    );
    const found = after[fact] ?? 0;
    const values = [
      lastSure ? [] : [before[fact] ?? (BEGINNING.test(fact) ? ANYTHING : 0)],
      ...standing.map(({ meant }) => meant.map((facts) => facts[fact])),
    ];
    if (isGone(after, fact) || (!about.length && isLeftOver(after, notes, fact))) return [];
    if (values.flat().some((value) => value === found || value === ANYTHING)) return [];
    return [{ fact, before: before[fact] ?? 0, found, notes: about }];
  });
}

/** What the screen was silent about and the server does not hold, unless somebody has changed it since. */
export function lostInSilence(after: Facts, notes: readonly Note[]): Note[] {
  const isLast = (fact: string, { begun }: Note) =>
    !notes.some((other) => other.begun > begun && other.meant.some((facts) => fact in facts));
  return notes.filter((note) => {
    if (note.told !== "nothing" || note.isInterrupted) return false;
    const facts = Object.keys(note.meant.at(-1) ?? {}).filter((fact) => isLast(fact, note) && !isGone(after, fact));
    const isThere = (fact: string) =>
      note.meant.some((each) => each[fact] === (after[fact] ?? 0) || each[fact] === ANYTHING);
    return !facts.every(isThere);
  });
}
