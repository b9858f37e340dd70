// From the raw events to the list that is shown: what changed nothing is dropped, quick saves are one item.
import type { AuditDiffRow, AuditEvent } from "../../../contracts/history";
import { isCanonicallyEqual } from "../../canonical-json";
import { asRecord, asRecords, isRecord } from "../../parse";
import { parseTimestamp } from "../dates";
import { TECHNICAL_FIELDS } from "./fields";
import { type LoggedChange, sidesOf } from "./sides";
import { cleanText, isFilled } from "./values";

/** An event as it is shown. It carries the last save's id and time, and the first save's `before`. */
export interface ShownEvent extends AuditEvent {
  /** The events that it stands for, oldest first. */
  _rawEvents: AuditEvent[];
  _burstKey: string;
  _correlation: string;
}

export const LONGEST_PAUSE_MS = 30_000;
const AUTOSAVE = /\.(edit|update|upsert|set)$/;
/** Saves that somebody decided on. A shift's autosave is `work_day.shift_edit`. */
const DECISION = /approval|status|access|close|reopen|delete|create/;

function comparable(value: unknown): unknown {
  if (!isRecord(value)) return value;
  const isOwn = (key: string) =>
    !TECHNICAL_FIELDS.includes(key) && !["updated_at", "updatedAt"].includes(key) && !/^_|_id$/.test(key);
  return Object.fromEntries(
    Object.keys(value)
      .filter(isOwn)
      .sort()
      .map((key) => [key, value[key] ?? null]),
  );
}

function changedNothing(event: LoggedChange): boolean {
  const { before, after } = sidesOf(event);
  const areRecords = [before, after].every((side) => typeof side === "object" && side !== null);
  return areRecords && JSON.stringify(comparable(before)) === JSON.stringify(comparable(after));
}

/** The changed record's id, however the event tells it. A check and a sale also name the shift that they belong to. */
function changedRecordId({ target, detail, entity_id }: Partial<AuditEvent>): string {
  const [where, what] = [asRecord(target), asRecord(detail)];
  const ids = [
    ...["checkId", "saleId", "expenseId", "shiftId", "entityId"].map((key) => where[key]),
    ...["check_id", "checkId", "sale_id", "saleId", "expense_id", "expenseId", "shift_id", "shiftId"].map(
      (key) => what[key],
    ),
    asRecord(what.after).id,
    asRecord(what.before).id,
    entity_id,
  ];
  return cleanText(ids.find(isFilled));
}

export function isAutosave(action: string): boolean {
  return (AUTOSAVE.test(action) || action.endsWith("_edit")) && !DECISION.test(action);
}

function burstKeyOf(event: AuditEvent): string {
  const record = changedRecordId(event);
  if (!record || !isAutosave(String(event.action ?? ""))) return "";
  return [event.actor_uid || event.actor_name, event.city, event.action, record].map((part) => part ?? "").join("|");
}

function correlationOf({ correlationId, ...event }: AuditEvent): string {
  const { correlation_id, grouping } = event as { correlation_id?: unknown; grouping?: unknown };
  const { key, id } = asRecord(grouping);
  return cleanText([correlationId, correlation_id, key, id].find(isFilled));
}

const momentOf = ({ ts }: AuditEvent) => parseTimestamp(ts)?.getTime() ?? Number.NEGATIVE_INFINITY;

/** Two saves can share a second; then the log's own order counts. */
function inLogOrder(a: AuditEvent, b: AuditEvent): number {
  const [first, second] = [momentOf(a), momentOf(b)];
  return first === second ? Number(a.id) - Number(b.id) : first - second;
}

/** The rows that the server has prepared for both saves of a record: each field from its first value to its last. */
function joinedRows(...saves: readonly ShownEvent[]): AuditDiffRow[] {
  const rows = new Map<string, Record<string, unknown>>();
  for (const row of saves.flatMap(({ presentation }) => asRecords(presentation?.diff))) {
    const key = cleanText(row.field || row.key || row.label);
    const { before, old, beforeText } = rows.get(key) ?? row;
    rows.set(key, { ...row, before: before ?? old, beforeText });
  }
  const isBack = ({ before, after, beforeText, afterText, ...row }: Record<string, unknown>) =>
    beforeText === afterText && isCanonicallyEqual(before ?? null, after ?? row.new ?? null);
  return [...rows.values()].filter((row) => !isBack(row)) as unknown as AuditDiffRow[];
}

function merged(last: ShownEvent, next: ShownEvent): ShownEvent {
  const isOneRecord = next._burstKey !== "" && next._burstKey === last._burstKey;
  const before = asRecord(last.detail).before ?? next.detail.before;
  const rawEvents = [...last._rawEvents, ...next._rawEvents];
  // Only the save that lowered a sum was asked why.
  const { reason, reasonFileUrl } = next.detail.reason ? next.detail : last.detail;
  const explanation = { ...(reason && { reason }), ...(reasonFileUrl && { reasonFileUrl }) };
  return {
    ...next,
    _rawEvents: rawEvents,
    _burstKey: next._burstKey || last._burstKey,
    _correlation: next._correlation || last._correlation,
    detail: {
      ...next.detail,
      ...explanation,
      ...(isFilled(before) && { before: asRecord(before) }),
      _burstCount: rawEvents.length,
    },
    // What no row tells comes from the merged sides.
    presentation: {
      ...next.presentation,
      diff: isOneRecord ? joinedRows(last, next) : [],
    },
  };
}

/** Newest first. The events themselves are left as they are: merging is done anew over the whole list. */
export function shownEvents(events: readonly AuditEvent[] | undefined): ShownEvent[] {
  const shown: ShownEvent[] = [];
  for (const event of [...(events ?? [])].filter(isRecord).sort(inLogOrder)) {
    if (changedNothing(event)) continue;
    const item: ShownEvent = {
      ...event,
      detail: { ...event.detail, _burstCount: 1 },
      _rawEvents: [event],
      _burstKey: burstKeyOf(event),
      _correlation: correlationOf(event),
    };
    const last = shown.at(-1);
    const isBurst =
      last &&
      item._burstKey &&
      item._burstKey === last._burstKey &&
      momentOf(item) - momentOf(last) <= LONGEST_PAUSE_MS;
    const isOneSave = last && item._correlation && item._correlation === last._correlation;
    if (!last || !(isBurst || isOneSave)) {
      shown.push(item);
      continue;
    }
    shown.pop();
    const both = merged(last, item);
    if (!changedNothing(both)) shown.push(both);
  }
  return shown.reverse();
}
