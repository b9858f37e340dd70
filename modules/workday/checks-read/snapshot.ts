import type { CheckItem, DayChecksEvent, DayChecksSnapshot, PhotographerChecksTotal } from "../../../contracts/checks";
import type { Reply } from "../../../contracts/reply";
import type { WorkdayRow } from "../../../contracts/workday";
import { nameKey } from "../../../lib/domain/checks";
import { asNumber, asText, isCount, isRecord } from "../../../lib/parse";

type Fields = Record<string, unknown>;

function refuse(what: string): never {
  throw new Error(`TarkelWorkdayMandatoryChecksOwner: the reply's ${what} is not acceptable`);
}

function amount(value: unknown): number {
  return typeof value === "number" && Number.isFinite(value) && value >= 0 ? value : refuse("amount");
}

function count(value: unknown): number {
  return isCount(value) ? value : refuse("count");
}

function records(value: unknown): Fields[] {
  return Array.isArray(value) && value.every(isRecord) ? value : refuse("list");
}

function parseCheck(check: Fields): CheckItem {
  return {
    id: asText(check.id),
    amount: amount(check.amount),
    employeeId: asText(check.employeeId).trim(),
    employeeName: asText(check.employeeName),
    shiftId: asText(check.shiftId).trim(),
    time: asText(check.time),
    source: asText(check.source),
    sourceLabel: asText(check.sourceLabel),
    voided: Boolean(check.voided),
    deletedBy: asText(check.deletedBy),
    deletionReason: asText(check.deletionReason),
  };
}

function parsePhotographer(entry: Fields): PhotographerChecksTotal {
  return {
    name: asText(entry.name),
    employeeId: asText(entry.employeeId).trim(),
    tgNick: asText(entry.tgNick),
    cardName: asText(entry.cardName),
    count: count(entry.count),
    amount: amount(entry.amount),
  };
}

function parseEvent(event: Fields): DayChecksEvent {
  return {
    kind: asText(event.kind),
    actor: asText(event.actor),
    employee: asText(event.employee),
    amount: asNumber(event.amount),
    prev: asNumber(event.prev),
    time: asText(event.time),
  };
}

/** Throws for a reply of another day or with one doubtful figure: no sum is better than a wrong one. */
export function parseChecksSnapshot(reply: Reply, date: string): DayChecksSnapshot {
  if (reply.ok !== true) refuse("ok");
  if (reply.date !== date) refuse("date");
  return {
    items: records(reply.items).map(parseCheck),
    total: amount(reply.total),
    count: count(reply.count),
    voidedCount: count(reply.voidedCount),
    byPhotographer: records(reply.byPhotographer).map(parsePhotographer),
    events: records(reply.events).map(parseEvent),
  };
}

function isSameCheck(one: CheckItem, other: CheckItem): boolean {
  return Object.entries(one).every(([field, value]) => Reflect.get(other, field) === value);
}

/**
 * Of a busy evening's five hundred checks a read brings one new. The others stay the same records, so that what was made of
 * them is still good.
 */
export function withKnownChecks(items: CheckItem[], held: readonly CheckItem[] = []): CheckItem[] {
  const known = new Map(held.map((item) => [item.id, item]));
  return items.map((item) => {
    const before = known.get(item.id);
    // Each record stands for one check, also should two come under one id.
    known.delete(item.id);
    return before && isSameCheck(item, before) ? before : item;
  });
}

/** When the device saved this reply; null for one that the server has just given. */
export function savedCopyTime(response: Response, reply: Reply, now: number): number | null {
  if (response.headers.get("X-Tarkel-Offline") !== "saved" && !Object.hasOwn(reply, "offlineSavedAt")) return null;
  const savedAt = reply.offlineSavedAt;
  return typeof savedAt === "number" && savedAt > 0 && savedAt <= now ? savedAt : refuse("offlineSavedAt");
}

/** The server opens a shift at a photographer's first check, so such a check means that a row is missing. */
export function hasCheckWithoutShift(items: readonly CheckItem[], rows: readonly WorkdayRow[]): boolean {
  const namesOf = (some: readonly WorkdayRow[]) => new Set(some.map((row) => nameKey(row.employee)).filter(Boolean));
  const ids = new Set(rows.map((row) => row.employee_id.trim()).filter(Boolean));
  const names = namesOf(rows);
  const unboundNames = namesOf(rows.filter((row) => !row.employee_id.trim()));
  return items.some(({ voided, employeeId, employeeName }) => {
    if (voided || (employeeId && ids.has(employeeId))) return false;
    const name = nameKey(employeeName);
    return employeeId ? !unboundNames.has(name) : name !== "" && !names.has(name);
  });
}
