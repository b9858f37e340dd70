/*
 * Turns stored tasks into what the client is told: rows, an ordered list, counts and leases.
 * `taskRow` joins stored fields with derived ones, such as lateness in the city's own time, the
 * progress of the group and a baseline digested from the id and the revision. `outlivesEdits`
 * meets that digest again when a baseline comes back: it rebuilds the digests of earlier revisions
 * and asks the caller whether one is known. Both sides therefore have to go through `baselineOf`.
 * The list, the counts and the lateness all draw the line between open and closed with `isClosed`.
 */
import type { TaskCounts, TaskFile, TaskLeases, TaskRecord, TaskStatus } from "../../contracts/tasks";
import { cityWallClock } from "../../lib/domain/dates";
import { DAY_MS } from "../../lib/durations";
import type { Call } from "../ground/call";
import type { StoredFile } from "../ground/files";
import { leaseOf } from "../ground/offline/leases";
import { digestOf } from "../ground/offline/receipts";
import { visibleCities } from "../ground/rights";
import { type City, timestamp } from "../ground/world";
import { personOf } from "./holders";
import { actionsOf } from "./powers";
import { isClosed, type Task, tasksOf } from "./records";

const EXTRA_EDIT_FIELDS = ["due_date", "due_time", "priority", "need_photo"];
/**
 * Sorts as text after real dates, which puts tasks without a due date last among the open ones.
 */
const NO_DATE = "9999-99-99";
const CLOSED_DAYS_SHOWN = 30;

/**
 * An `at` of `undefined` also means now, which `isOverdue` uses for tasks outside review.
 */
export function presentIn({ world, timezone }: City, at = world.now()): { date: string; time: string } {
  return cityWallClock(timezone, new Date(at));
}

/** Without a time the whole day is left. What was handed in was then in time or late, however long its review takes. */
export function isOverdue(task: Task): boolean {
  const { date, time } = presentIn(task.city, task.status === "review" ? task.submittedAt : undefined);
  if (isClosed(task) || !task.due_date) return false;
  // Compared as text. Due on 2026-07-18 at 14:00, a task is on time at 14:00 and overdue at 14:01.
  // With an empty time it becomes overdue on 2026-07-19.
  return task.due_date < date || (task.due_date === date && task.due_time !== "" && task.due_time < time);
}

/**
 * Asks for just these two fields, so that the digest of a past revision can be worked out without
 * the task as it was then.
 */
export function baselineOf({ id, revision }: Pick<Task, "id" | "revision">): string {
  return digestOf({ id, revision });
}

/** It stands beside all else, whatever step the task has taken meanwhile. */
const ADDS: unknown[] = ["comment", "attach", "upload"];
const OVERWRITES_NOTHING: unknown[] = [...ADDS, "take", "submit", "check", "nudge"];

/** What was done without a network, with its photos, is not refused because a manager has reworded the task meanwhile. */
export function outlivesEdits(task: Task, action: unknown, isKnown: (baseline: unknown) => boolean): boolean {
  if (!OVERWRITES_NOTHING.includes(action)) return false;
  const { id, stepRevision, listRevision } = task;
  // The oldest revision that the action may have been based on. Additions accept any, a tick must
  // have seen both the last step and the last change of `listRevision`, and the others must have
  // seen the last step.
  let revision = ADDS.includes(action) ? 0 : action === "check" ? Math.max(stepRevision, listRevision) : stepRevision;
  // Climbs until a baseline is known. With revision 7 and step 5, a submit tries 5, 6 and 7. If
  // only the baseline of 4 is known, the loop ends at 8 and the answer is no.
  while (revision <= task.revision && !isKnown(baselineOf({ id, revision }))) revision += 1;
  return revision <= task.revision;
}

const fileRow =
  ({ id }: Task) =>
  (file: StoredFile): TaskFile => ({ url: `/api/tasks/${id}/files/${file.id}`, mime: file.type, name: file.name });

/**
 * The members include the task itself. A task without a group key gets null and two zeros.
 */
function groupOf({ world }: Call, { groupKey }: Task) {
  const members = groupKey ? tasksOf(world).filter((task) => task.groupKey === groupKey) : [];
  return { group_key: groupKey ?? null, group_total: members.length, group_done: members.filter(isClosed).length };
}

/** Whoever only looks is offered nothing. */
function offeredActions({ account }: Call, task: Task, isPreview: boolean): TaskRecord["offlineActions"] {
  if (isPreview || account.rights.read_only_admin || account.rights.mustChangePassword) return [];
  const queueable = actionsOf(account, task).filter((action) => action !== "nudge");
  return queueable.includes("attach") ? [...queueable, "upload"] : queueable;
}

/**
 * Optional keys such as `taken_at` are left out, not sent as null, because spreading an undefined
 * value adds nothing. `last_comment` is the reason of the latest return, not the latest comment.
 */
export function taskRow(call: Call, task: Task, isPreview = false): TaskRecord {
  const { id, title, descr, status, priority, due_date, due_time, need_photo, checklist, city } = task;
  // Worked out once and sent under two names, so both carry the same value.
  const baseline = baselineOf(task);
  return {
    id,
    title,
    descr,
    status,
    priority,
    due_date,
    due_time,
    need_photo,
    checklist,
    overdue: isOverdue(task),
    assignee: personOf(call.world, task.employeeId),
    author_name: task.author.fullName,
    city: city.code,
    city_title: city.title,
    photos: task.files.map(fileRow(task)),
    checklist_total: checklist.length,
    checklist_done: checklist.filter(({ done }) => done).length,
    ...groupOf(call, task),
    ...(task.ruleId && { recurring_id: task.ruleId }),
    ...(task.autoKey && { auto_key: task.autoKey }),
    last_comment: task.events.findLast(({ kind }) => kind === "return")?.comment ?? "",
    created_at: timestamp(task.createdAt),
    ...(task.takenAt && { taken_at: timestamp(task.takenAt) }),
    ...(task.submittedAt && { submitted_at: timestamp(task.submittedAt) }),
    ...(task.doneAt && { done_at: timestamp(task.doneAt) }),
    updated_at: timestamp(task.changedAt),
    offlineActions: offeredActions(call, task, isPreview),
    offlineProtocol: 2,
    offlineBaseline: baseline,
    offlineTaskExtensions: 3,
    offlineEditFields: EXTRA_EDIT_FIELDS,
    _offlineCurrent: baseline,
  };
}

/** The open ones as they fall due, then the latest closed ones. */
export function listed(tasks: readonly Task[], most: number): Task[] {
  // A day without a time sorts after the timed tasks of that day: "2026-07-18 99:99" follows
  // "2026-07-18 14:00". This agrees with `isOverdue`, which leaves it the whole day.
  const dueKey = ({ due_date, due_time }: Task) => `${due_date || NO_DATE} ${due_time || "99:99"}`;
  const open = tasks.filter((task) => !isClosed(task)).sort((a, b) => dueKey(a).localeCompare(dueKey(b)));
  // The age is taken from `changedAt`, not from `doneAt`, so an event recorded on a closed task
  // renews its 30 days in the list.
  const closed = tasks
    .filter((task) => isClosed(task) && task.changedAt > task.city.world.now() - CLOSED_DAYS_SHOWN * DAY_MS)
    .sort((a, b) => b.changedAt - a.changedAt);
  // The cut takes closed tasks first: with 45 open and a limit of 50, at most 5 closed ones
  // remain.
  return [...open, ...closed].slice(0, most);
}

/**
 * `attention` counts a task once even if it is both overdue and in review: 3 overdue and 2 in
 * review with one in common make 4. Closed tasks count as done whatever their age, unlike in
 * `listed`.
 */
export function countsOf(tasks: readonly Task[]): TaskCounts {
  const active = tasks.filter((task) => !isClosed(task));
  const inReview = (task: { status: TaskStatus }) => task.status === "review";
  return {
    all: tasks.length,
    active: active.length,
    overdue: active.filter(isOverdue).length,
    review: active.filter(inReview).length,
    attention: active.filter((task) => isOverdue(task) || inReview(task)).length,
    done: tasks.length - active.length,
  };
}

export function leasesOf(call: Call): TaskLeases {
  return {
    offlineOperations: leaseOf(call, "personal"),
    offlineCityCapabilities: visibleCities(call.world, call.account).map((city) => leaseOf(call, city)),
  };
}
