import type { Host } from "../../../contracts/host";
import type { TaskPriority, TaskRecord, TaskStatus } from "../../../contracts/tasks";
import { mayGiveTasks } from "../../../lib/domain/task-rights";
import { serverNow } from "../../../lib/net/server-clock";
import { twoDigits } from "../../../lib/text";

/** What counts as what. The server decides every right and status; these only say what is shown and offered. */

export const isClosed = ({ status }: Pick<TaskRecord, "status">) => status === "done" || status === "cancelled";

/** Overdue or handed in: the queue "Требуют внимания" and the menu's badge count by this one rule. */
export const needsAttention = (task: TaskRecord) => !isClosed(task) && (task.overdue || task.status === "review");

/** Ids come as numbers from the server and as text from the page. */
export const isSameId = (one: unknown, other: unknown) => String(one) === String(other);

/** The device's own date, not the city's business date: `overdue` alone goes by the city. */
export function todayIso(now = new Date(serverNow())): string {
  return [now.getFullYear(), twoDigits(now.getMonth() + 1), twoDigits(now.getDate())].join("-");
}

/** Creating, editing, accepting, returning, reassigning, reminding and deleting. */
export const canManageTasks = ({ state }: Pick<Host, "state">): boolean => mayGiveTasks(state);

export function isAssignedTo({ state: { profile } }: Pick<Host, "state">, { assignee }: TaskRecord): boolean {
  return Boolean(assignee?.id && profile?.employee_id) && isSameId(profile?.employee_id, assignee?.id);
}

export const PRIORITIES: readonly TaskPriority[] = ["normal", "important", "urgent"];
export const STATUSES: readonly TaskStatus[] = ["new", "in_progress", "review", "done", "cancelled"];

export const CHECKLIST_LIMIT = 20;
export const CHECK_TEXT_LIMIT = 200;
export const PROOF_LIMIT = 10;
export const COMMENT_LIMIT = 1000;
