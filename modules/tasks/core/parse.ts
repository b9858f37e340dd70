/*
 * Turns loosely typed input into task, event and recurring rule objects with a fixed shape.
 * Missing or unknown values get a default instead of raising an error here. The three exported
 * parsers share the small helpers for people, files and closed value lists, and keep no state, so
 * the order of calls is free. Only the task parser carries unlisted fields through; the other two
 * build their result from named fields alone.
 */
import type { TaskEvent, TaskFile, TaskPerson, TaskRecord, TaskRecurringRule } from "../../../contracts/tasks";
import { asNumber, asRecord, asRecords, asText } from "../../../lib/parse";
import { PRIORITIES, STATUSES } from "./rules";

/** Records as they enter from the server, from the device's copy or from the chat. */

function oneOf<Value extends string>(known: readonly Value[], value: unknown, usual: Value): Value {
  // Matching is strict, without conversion: a status of "paused" is not in STATUSES, so parseTask
  // gets "new".
  return known.find((each) => each === value) ?? usual;
}

function parsePerson(value: unknown): TaskPerson | null {
  const { id, name, full_name, avatar } = asRecord(value);
  // full_name counts only when name gives empty text.
  const shown = asText(name) || asText(full_name);
  // An id alone is enough and leaves the name empty; with no name, an id of 0 or "" also yields
  // null.
  if (!shown && !id) return null;
  // Spreading false or "" adds nothing, so a missing or empty avatar leaves the key out
  // altogether.
  return { id: asText(id), name: shown, ...(typeof avatar === "string" && avatar && { avatar }) };
}

const parseFile = ({ url, mime, name }: Record<string, unknown>): TaskFile => ({
  url: asText(url),
  mime: asText(mime),
  name: asText(name),
});

/** What an offline command compares stays exactly as it was sent. */
export function parseTask(sent: Record<string, unknown>): TaskRecord {
  // Built before the record because its length and ticked items are the fallbacks for both
  // counters: three items with one done offer 3 and 1. Any truthy done becomes 1.
  const checklist = asRecords(sent.checklist).map(({ text, done }) => ({
    text: asText(text),
    done: done ? (1 as const) : (0 as const),
  }));
  // The spread must come first, so that parsed values override raw ones while unlisted fields
  // survive. is_overdue is consulted only when overdue is null or undefined, so an overdue of 0
  // wins over an is_overdue of 1. A recurring_id of 0 becomes undefined.
  return {
    ...sent,
    id: asNumber(sent.id),
    title: asText(sent.title),
    descr: asText(sent.descr),
    status: oneOf(STATUSES, sent.status, "new"),
    priority: oneOf(PRIORITIES, sent.priority, "normal"),
    due_date: asText(sent.due_date),
    due_time: asText(sent.due_time),
    overdue: Boolean(sent.overdue ?? sent.is_overdue),
    need_photo: Boolean(sent.need_photo),
    assignee: parsePerson(sent.assignee),
    author_name: asText(sent.author_name),
    city: asText(sent.city),
    city_title: asText(sent.city_title),
    photos: asRecords(sent.photos).map(parseFile),
    checklist,
    checklist_total: asNumber(sent.checklist_total, checklist.length),
    checklist_done: asNumber(sent.checklist_done, checklist.filter(({ done }) => done).length),
    group_key: asText(sent.group_key) || null,
    group_total: asNumber(sent.group_total),
    group_done: asNumber(sent.group_done),
    recurring_id: asNumber(sent.recurring_id) || undefined,
    auto_key: asText(sent.auto_key) || undefined,
    last_comment: asText(sent.last_comment),
    created_at: asText(sent.created_at),
    taken_at: asText(sent.taken_at),
    submitted_at: asText(sent.submitted_at),
    done_at: asText(sent.done_at),
    updated_at: asText(sent.updated_at),
    offlineActions: Array.isArray(sent.offlineActions) ? sent.offlineActions : [],
    offlineProtocol: 2,
    offlineBaseline: asText(sent.offlineBaseline),
    offlineTaskExtensions: 3,
    offlineEditFields: Array.isArray(sent.offlineEditFields) ? sent.offlineEditFields : [],
    _offlineCurrent: sent._offlineCurrent,
  };
}

/** A kind that is not known yet is shown by its own name. */
export interface ShownEvent extends Omit<TaskEvent, "kind"> {
  kind: string;
}

export const parseEvent = ({ kind, actor_name, comment, created_at }: Record<string, unknown>): ShownEvent => ({
  kind: asText(kind),
  actor_name: asText(actor_name),
  comment: asText(comment),
  created_at: asText(created_at),
});

export function parseRule(sent: Record<string, unknown>): TaskRecurringRule {
  // Any schedule_kind but "weekly" becomes "monthly". Number turns a day of "3" into 3, but text
  // that is no number stays in the list as NaN. An absent holder remains undefined, distinct from
  // the null for a holder without name and id.
  return {
    id: asNumber(sent.id),
    title: asText(sent.title),
    descr: asText(sent.descr),
    schedule_kind: sent.schedule_kind === "weekly" ? "weekly" : "monthly",
    schedule_days: (Array.isArray(sent.schedule_days) ? sent.schedule_days : []).map(Number),
    due_time: asText(sent.due_time),
    assignee_mode: sent.assignee_mode === "city_lead" ? "city_lead" : "employee",
    assignee: parsePerson(sent.assignee),
    city: asText(sent.city),
    priority: oneOf(PRIORITIES, sent.priority, "normal"),
    need_photo: Boolean(sent.need_photo),
    checklist: asRecords(sent.checklist).map(({ text }) => ({ text: asText(text) })),
    enabled: Boolean(sent.enabled),
    holder: sent.holder === undefined ? undefined : parsePerson(sent.holder),
    _offlineCurrent: sent._offlineCurrent,
  };
}
