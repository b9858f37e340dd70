import type { CheckItem, PhotographerChecksTotal, RowChecksInfo } from "../../../contracts/checks";
import type { AppState } from "../../../contracts/state";
import type { WorkdayRow } from "../../../contracts/workday";
import { checkClock, MOST_CHECKS_LISTED, nameKey, nameTokens } from "../../../lib/domain/checks";
import { oncePerRecord } from "../../../lib/once";
import { checksByShift, entryInfo } from "./indexes";

/**
 * Which checks belong to a shift row. One tap copies a row's sum into its takings, so a check is never credited to
 * two rows or to a colleague: the check's own shift decides first, then the employee id, then the exact name, and
 * last a loose match that must be the only one.
 */

type DayChecks = Pick<AppState, "rows" | Extract<keyof AppState, `_dayChecks${string}`>>;

type Person = Pick<WorkdayRow, "id" | "savedId" | "employee_id" | "employee">;

const idOf = (row: Person) => row.employee_id.trim();
const shiftOf = (row: Person) => String(row.savedId ?? "");

function isSamePerson(row: Person, other: Person): boolean {
  if (idOf(row) && idOf(other)) return idOf(row) === idOf(other);
  return nameKey(row.employee) !== "" && nameKey(row.employee) === nameKey(other.employee);
}

/** A name is only a hint: it never joins two different employee ids. */
function mayGoByName(row: Person, { employeeId }: { employeeId: string }): boolean {
  return !idOf(row) || !employeeId;
}

function isLooseMatch(row: Person, entry: PhotographerChecksTotal): boolean {
  if (entry.tgNick && entry.tgNick === nameKey(row.employee).replace(/^@/, "")) return true;
  const known = nameTokens(`${entry.name} ${entry.cardName}`);
  return [...nameTokens(row.employee)].some((token) => known.has(token));
}

/** The photographer of the day's checks that the row's name stands for. */
function entryByName(day: DayChecks, row: Person, colleagues: readonly Person[]) {
  const name = nameKey(row.employee);
  if (!name) return undefined;
  const isColleagues = (entry: PhotographerChecksTotal) =>
    colleagues.some((other) => entry.employeeId !== "" && idOf(other) === entry.employeeId);
  const isNamedByColleague = (entry: PhotographerChecksTotal) =>
    colleagues.some((other) => mayGoByName(other, entry) && nameKey(other.employee) === nameKey(entry.name));
  const free = (day._dayChecksFuzzy ?? []).filter((entry) => mayGoByName(row, entry) && !isColleagues(entry));
  const exact = free.filter((entry) => nameKey(entry.name) === name);
  const found = exact.length ? exact : free.filter((entry) => isLooseMatch(row, entry) && !isNamedByColleague(entry));
  return found.length === 1 ? found[0] : undefined;
}

/** The checks and the server's sum of the row's photographer, whichever shift they were made in. */
function photographersChecks(day: DayChecks, row: Person, colleagues: readonly Person[]) {
  const own = day._dayChecksItemsByEmpId?.get(idOf(row));
  const ownInfo = day._dayChecksByEmpId?.get(idOf(row));
  if (own || ownInfo) return { items: own ?? [], info: ownInfo };

  const unboundUnder = (name: string) =>
    (nameKey(name) && day._dayChecksItemsByName?.get(nameKey(name))?.filter((item) => !item.employeeId)) || [];
  const entry = entryByName(day, row, colleagues);
  if (!entry) return { items: unboundUnder(row.employee), info: undefined };
  const lists = [
    day._dayChecksItemsByEmpId?.get(entry.employeeId),
    unboundUnder(entry.name),
    unboundUnder(entry.cardName),
  ];
  return { items: lists.find((list) => list?.length) ?? [], info: entryInfo(entry) };
}

function sumOf(items: readonly CheckItem[]): RowChecksInfo {
  const active = items.filter((item) => !item.voided);
  return {
    amount: active.reduce((sum, item) => sum + Math.round(item.amount), 0),
    count: active.length,
    lastAt: active.map((item) => checkClock(item.time)).find(Boolean) ?? null,
  };
}

/** The server's tally that came with the shift itself. */
function ownFigures(row: WorkdayRow): RowChecksInfo | null {
  const count = Math.max(0, row._checkCount);
  const lastAt = row._lastCheckTime.trim() || null;
  return count || lastAt ? { amount: Math.max(0, Math.round(row._checkTotal)), count, lastAt } : null;
}

/** Of a day with more checks than that the earlier ones are missing, also in the server's sums that come with the list. */
export function isCut({ _dayChecksData: data }: Pick<AppState, "_dayChecksData">): boolean {
  return (data?.items.length ?? 0) >= MOST_CHECKS_LISTED;
}

interface RowChecks {
  items: readonly CheckItem[];
  info: RowChecksInfo | null;
}

let lineUp: readonly Person[] = [];

/** Who stands in the rows: the same list for as long as nobody changes. */
function lineUpOf(rows: readonly WorkdayRow[]): readonly Person[] {
  const isSame = (row: Person, held: Person | undefined) =>
    row.id === held?.id &&
    row.savedId === held.savedId &&
    row.employee_id === held.employee_id &&
    row.employee === held.employee;
  if (rows.length !== lineUp.length || !rows.every((row, place) => isSame(row, lineUp[place]))) {
    lineUp = rows.map(({ id, savedId, employee_id, employee }) => ({ id, savedId, employee_id, employee }));
  }
  return lineUp;
}

interface Others {
  colleagues: readonly Person[];
  worksTwice: boolean;
  shifts: ReadonlySet<string>;
}

const othersIn = oncePerRecord((_people: readonly Person[]) => new Map<string, Others>());

/** Who else stands in the rows. A new check has every row matched anew, but changes none of this. */
function othersOf(people: readonly Person[], row: Person): Others {
  const known = othersIn(people);
  const held = known.get(row.id);
  if (held) return held;
  const others = people.filter(({ id }) => id !== row.id);
  const colleagues = others.filter((other) => !isSamePerson(row, other));
  const shifts = new Set(others.map(shiftOf).filter(Boolean));
  const found = { colleagues, worksTwice: colleagues.length < others.length, shifts };
  known.set(row.id, found);
  return found;
}

function isSameMatch(one: RowChecks, other: RowChecks): boolean {
  return (
    one.items.length === other.items.length &&
    one.items.every((item, place) => item === other.items[place]) &&
    JSON.stringify(one.info) === JSON.stringify(other.info)
  );
}

const known = new WeakMap<WorkdayRow, { inputs: readonly unknown[]; match: RowChecks }>();

/** A card, its details and the queue of mismatches all ask about the same row, and each answer looks at every other. */
export function matchRow(day: DayChecks, row: WorkdayRow): RowChecks {
  // The day's indexes are replaced together.
  const { _checkCount, _checkTotal, _lastCheckTime } = row;
  const inputs = [day._dayChecksItemsByName, lineUpOf(day.rows), row.id, _checkCount, _checkTotal, _lastCheckTime];
  const held = known.get(row);
  if (held && inputs.every((input, place) => input === held.inputs[place])) return held.match;
  const found = findChecks(day, row);
  const match = held && isSameMatch(held.match, found) ? held.match : found;
  known.set(row, { inputs, match });
  return match;
}

function findChecks(day: DayChecks, row: WorkdayRow): RowChecks {
  const { colleagues, worksTwice, shifts: otherShifts } = othersOf(lineUpOf(day.rows), row);
  const person = photographersChecks(day, row, colleagues);

  const ownShift = shiftOf(row);
  // With two shifts, a check that names neither could be of either: it goes to none.
  const unclaimed = new Set(worksTwice ? [] : person.items.filter((item) => !otherShifts.has(item.shiftId)));
  const all = day._dayChecksData?.items ?? [];
  const booked = ownShift ? (checksByShift(all).get(ownShift) ?? []) : [];
  // Nearly always the person's checks are the shift's, and the day's other hundreds need not be asked.
  const items = booked.every((item) => unclaimed.has(item))
    ? [...unclaimed]
    : all.filter((item) => item.shiftId === ownShift || unclaimed.has(item));

  const ownTally = isCut(day) && ownFigures(row);
  if (ownTally) return { items, info: ownTally };
  const hasExactlyThePersons = !worksTwice && items.length === unclaimed.size && items.length === person.items.length;
  if (hasExactlyThePersons && person.info) return { items, info: person.info };
  const cannotBeTold = worksTwice && person.items.some((item) => !item.shiftId && !item.voided);
  return { items, info: items.length && !cannotBeTold ? sumOf(items) : ownFigures(row) };
}
