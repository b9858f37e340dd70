// Who may do what with a task, in which status.
import type { TaskActionFields, TaskStatus } from "../../contracts/tasks";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { demand, isManagement, seesCity } from "../ground/rights";
import type { Account, City } from "../ground/world";
import { holderIdOf } from "./holders";
import { isClosed, type Task, tasksOf } from "./records";

export type Action = keyof TaskActionFields | "edit";

/**
 * Steps that belong to the person doing the work. demandAction also searches these lists to tell
 * whose action it is, whatever the status.
 */
const BY_ASSIGNEE: Record<TaskStatus, Action[]> = {
  new: ["take"],
  in_progress: ["submit"],
  review: [],
  done: [],
  cancelled: [],
};
const BY_MANAGER: Record<TaskStatus, Action[]> = {
  new: ["edit", "nudge", "reassign", "cancel"],
  in_progress: ["edit", "nudge", "return", "reassign", "cancel"],
  review: ["done", "return", "reassign", "cancel"],
  done: [],
  cancelled: [],
};
/**
 * Granted on any open task without asking who the account is; taskById is what turns strangers
 * away beforehand.
 */
const BY_BOTH: Action[] = ["check", "attach", "comment"];

const STATUS_LABELS: Record<TaskStatus, string> = {
  new: "Новая",
  in_progress: "В работе",
  review: "На проверке",
  done: "Выполнена",
  cancelled: "Отменена",
};

export interface FoundTask {
  /** Null for the assignee, who keeps their tasks when they move. */
  city: City | null;
  task: Task;
}

export function isAssignee(account: Account, task: Task): boolean {
  return holderIdOf(account) === task.employeeId;
}

export function isManagerOf(account: Account, { city }: Task): boolean {
  return isManagement(account) && seesCity(account, city);
}

/**
 * The lists add up. A manager who holds a new task may take it and also edit, nudge, reassign or
 * cancel it; a closed task yields an empty list.
 */
export function actionsOf(account: Account, task: Task): Action[] {
  return [
    ...(isAssignee(account, task) ? BY_ASSIGNEE[task.status] : []),
    ...(isManagerOf(account, task) ? BY_MANAGER[task.status] : []),
    ...(isClosed(task) ? [] : BY_BOTH),
  ];
}

/** One that is no longer the caller's is not there for them: a missing right would stop all that waits on the device. */
export function taskById({ world, account }: Call, id: unknown): FoundTask {
  // Compared as text, because the id in a path is text while the stored one is a number.
  const task = tasksOf(world).find((known) => String(known.id) === String(id));
  // Asked first, so a manager who holds the task themselves also gets the null city.
  if (task && isAssignee(account, task)) return { city: null, task };
  if (task && isManagerOf(account, task)) return { city: task.city, task };
  throw new Refusal(404, "Задача не найдена");
}

export function namedTask(call: Call): FoundTask {
  return taskById(call, call.input.id);
}

/** Also one that is closed. */
export function managedTask(call: Call): FoundTask {
  const found = namedTask(call);
  // namedTask lets the assignee through as well, so the manager's right is demanded separately.
  demand(isManagerOf(call.account, found.task));
  return found;
}

/**
 * The order decides which refusal is seen: someone else's step first, then a missing right, and
 * the status last. An assignee who sends "take" for a finished task passes the first two and is
 * told the status «Выполнена».
 */
export function demandAction({ account }: Call, task: Task, action: Action): void {
  if (actionsOf(account, task).includes(action)) return;
  const isForAssignee = Object.values(BY_ASSIGNEE).flat().includes(action);
  if (isForAssignee && !isAssignee(account, task)) throw new Refusal(422, "Это делает только исполнитель задачи");
  demand(isForAssignee || BY_BOTH.includes(action) || isManagerOf(account, task));
  throw new Refusal(422, `Сейчас так нельзя: задача в статусе «${STATUS_LABELS[task.status]}»`);
}
