import type { WorkdayRow } from "../../../contracts/workday";
import type { WorkShiftFields } from "../../../contracts/workday-api";
import { isMovedByChecks } from "../../../lib/domain/checks";
import { formatDayShort } from "../../../lib/domain/dates";
import { LEVEL_TO_CODE } from "../../../lib/domain/levels";
import { isMoneyText, isTakingsText, parseMoney } from "../../../lib/domain/money";
import { shiftHours } from "../../../lib/domain/salary";
import { FIRST_DAY_LEVEL, referralMembers, rowIsEmpty, takingsOf } from "../../../lib/domain/workday-row";

/**
 * In the order of the card, through which the caret goes: whoever has read what is missing types it in that order. Takings are not
 * among them: a shift can end without a sale.
 */
export const REQUIRED_SHIFT_FIELDS = [
  ["startedAt", "начало"],
  ["endedAt", "окончание"],
  ["location", "точка"],
  ["camera", "камера"],
  ["employee", "фотограф"],
] as const;

const NAMED_PROBLEMS = 4;

export interface IncompleteRow {
  /** Its position among the rows that hold anything, from 1. */
  num: number;
  id: string;
  missing: string[];
}

function meaningfulRows(rows: readonly WorkdayRow[]): WorkdayRow[] {
  return rows.filter((row) => !rowIsEmpty(row));
}

/** The closing leaves these to the shift's own saves. The compiler asks for all others. */
type SavedApart = "employee_id" | "trainee_employee_id" | "route_points" | "obzvon";
type CommittedFields = Omit<
  Record<keyof WorkShiftFields, unknown>,
  SavedApart | keyof ReturnType<typeof referralMembers>
>;

function shiftToCommit(row: WorkdayRow) {
  // What an older version's draft shows is no edit of today's. The server keeps what is left out.
  if (row._legacyRecovery && row.savedId !== null) return { id: row.savedId };
  return {
    id: row.savedId ?? undefined,
    employee_name: row.employee,
    camera: row.camera,
    category: row.category,
    location_name: row.location,
    trainee_name: row.trainee,
    level_code: LEVEL_TO_CODE[row.status.trim()] ?? null,
    start_time: row.startedAt,
    end_time: row.endedAt,
    phone: row.phone,
    telegram: row.telegram,
    revenue: parseMoney(row.revenue),
    bonus: parseMoney(row.bonus),
    plan: parseMoney(row.plan),
    ...referralMembers(row),
  } satisfies CommittedFields & { id?: unknown };
}

export function buildShiftsPayload(rows: readonly WorkdayRow[]) {
  return meaningfulRows(rows).map(shiftToCommit);
}

interface TypedShift {
  besideTakings: string;
  takings: number;
  checks: number;
}

/** What each shift is that the server has. */
export function typedPerShift(rows: readonly WorkdayRow[]): Map<string, TypedShift> {
  const typedOf = (row: WorkdayRow) => ({
    besideTakings: JSON.stringify({ ...shiftToCommit(row), revenue: 0 }),
    takings: parseMoney(row.revenue),
    checks: row._checkTotal,
  });
  return new Map(rows.filter(({ savedId }) => savedId !== null).map((row) => [row.id, typedOf(row)]));
}

function isSameButForChecks(one: TypedShift | undefined, other: TypedShift | undefined): boolean {
  if (!one || !other) return one === other;
  const isOneWord = one.besideTakings === other.besideTakings;
  return isOneWord && isMovedByChecks(one, other);
}

/** Whether somebody else has changed the shifts since. Those that were edited here meanwhile do not tell. */
export function hasColleagueChanged(
  before: Map<string, TypedShift>,
  rows: readonly WorkdayRow[],
  since: number,
): boolean {
  const isOwnEdit = (row: WorkdayRow) => row._unsynced || (row._savedAt ?? 0) >= since;
  const now = typedPerShift(rows);
  return (
    [...before.keys()].some((id) => !now.has(id)) ||
    rows.some((row) => !isSameButForChecks(before.get(row.id), now.get(row.id)) && !isOwnEdit(row))
  );
}

export function findIncompleteShiftRows(rows: readonly WorkdayRow[]): IncompleteRow[] {
  return meaningfulRows(rows)
    .map((row, index) => ({
      num: index + 1,
      id: row.id,
      missing: REQUIRED_SHIFT_FIELDS.filter(([field]) => !row[field].trim()).map(([, label]) => label),
    }))
    .filter(({ missing }) => missing.length > 0);
}

export function incompleteRowsMessage(problems: readonly IncompleteRow[]): string {
  const named = problems
    .slice(0, NAMED_PROBLEMS)
    .map(({ num, missing }) => `№${num} (${missing.join(", ")})`)
    .join(" · ");
  const others = problems.length - NAMED_PROBLEMS;
  return others > 0
    ? `Заполни выходы перед закрытием — не хватает: ${named} и ещё ${others}`
    : `Заполни выходы перед закрытием — не хватает: ${named}`;
}

/** Of a first day without a trainer nobody gets the share for teaching. Whoever has had theirs needs another level instead. */
export function findUntrained(rows: readonly WorkdayRow[]): WorkdayRow[] {
  const isFirstDay = ({ status, _firstShiftDate }: WorkdayRow) => status === FIRST_DAY_LEVEL && !_firstShiftDate;
  return rows.filter((row) => isFirstDay(row) && !row.trainee.trim() && takingsOf(row) > 0);
}

/** «Ада Новикова, 16.07 чт»: a first day entered later, or on a second card, leaves the next shift paid as one more. */
export function namedSecondFirstDays(rows: readonly WorkdayRow[]): string[] {
  return rows.flatMap(({ status, employee, _firstShiftDate: first }) =>
    first && status === FIRST_DAY_LEVEL ? `${employee}, ${formatDayShort(first)}` : [],
  );
}

/** Whoever is paid that day under a name without a card: a newcomer, or half the name of somebody who then gets nothing. */
export function namedWithoutCard(rows: readonly WorkdayRow[], findCard: (name: string) => unknown): string[] {
  const names = meaningfulRows(rows).flatMap((row) => [
    row.employee_id ? "" : row.employee,
    row.trainee_employee_id || row.status !== FIRST_DAY_LEVEL ? "" : row.trainee,
  ]);
  return [...new Set(names.map((name) => name.trim()))].filter((name) => name && !findCard(name));
}

/**
 * «Дарья Соколова, 1 300 ₽ + 4 500 ₽»: a first check has opened the one, and whoever has not seen that has typed the same money on the
 * other. A session beside the street is meant. A shift whose end nobody has typed may have run until the end of the business day.
 */
export function namedAtOnce(rows: readonly WorkdayRow[], money: (amount: number) => string): string[] {
  const beginsWithin = ({ startedAt }: WorkdayRow, other: WorkdayRow) =>
    shiftHours(other.startedAt, startedAt) < shiftHours(other.startedAt, other.endedAt || "08:00");
  const street = meaningfulRows(rows).filter(({ status }) => LEVEL_TO_CODE[status.trim()] !== "IF");
  return street.flatMap((row, place) =>
    street
      .slice(place + 1)
      .filter((other) => other.employee === row.employee && (beginsWithin(row, other) || beginsWithin(other, row)))
      .map((other) => `${row.employee}, ${money(takingsOf(row))} + ${money(takingsOf(other))}`),
  );
}

const LONGEST_SHIFT_HOURS = 16;

/** None if the shift could not have run until any of them. */
export function latestEnd({ startedAt }: Pick<WorkdayRow, "startedAt">, ends: readonly string[]): string {
  const hoursTo = (end: string) => shiftHours(startedAt, end);
  const possible = ends.filter((end) => hoursTo(end) <= LONGEST_SHIFT_HOURS);
  const [latest = ""] = possible.sort((one, other) => hoursTo(other) - hoursTo(one));
  return latest;
}

/** By row, for the shifts that have none yet. */
export type Ends = ReadonlyMap<string, string>;

/** The rows as the day closes with them: none ends before a check that has come since its end was proposed. */
export function withEnds(rows: readonly WorkdayRow[], ends: Ends): WorkdayRow[] {
  return rows.map((row) => {
    const end = ends.get(row.id);
    return row.endedAt.trim() || !end ? row : { ...row, endedAt: latestEnd(row, [end, row._lastCheckTime]) };
  });
}

export interface InvalidAmount {
  id: string;
  field: "revenue" | "bonus" | "plan";
  message: string;
}

/** The first sum that cannot be saved as it stands, named by the number on its card. */
export function findInvalidAmount(rows: readonly WorkdayRow[]): InvalidAmount | undefined {
  for (const [index, { id, employee, revenue, bonus, plan }] of rows.entries()) {
    const field = !isTakingsText(revenue) ? "revenue" : !isMoneyText(bonus) ? "bonus" : !isMoneyText(plan) && "plan";
    if (field) return { id, field, message: `Исправь сумму в выходе №${index + 1} (${employee}) и повтори закрытие` };
  }
  return undefined;
}
