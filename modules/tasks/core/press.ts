import type { OutboxEntry } from "../../../contracts/outbox";
import type { TaskPerson, TaskPriority, TaskRecord, TaskRecurringRule } from "../../../contracts/tasks";
import { waitAtMost } from "../../../lib/async";
import { globals } from "../../../lib/globals";
import { AT_ONCE_MS } from "../../../lib/net/waited-writes";
import type { Tasks } from ".";

/** What a task form may be opened with. */
export interface TaskPrefill {
  title?: string;
  descr?: string;
  assignee?: Partial<TaskPerson> & { city?: string };
  priority?: TaskPriority;
  need_photo?: boolean;
  checklist?: readonly (string | { text: string })[];
}

declare global {
  interface Globals {
    /** Each is offered by the entry of its dialog. "workspace" is the form's compact look. */
    openTaskDialog(mode?: "workspace"): unknown;
    openTaskDialogWith(prefill: TaskPrefill): unknown;
    /** The form of a new task that the server has refused, as it was sent. */
    openRefusedTask(entry: OutboxEntry): unknown;
    openTaskEditDialog(task: TaskRecord): unknown;
    openTaskCancelDialog(task: TaskRecord): unknown;
    openTaskReturnDialog(task: TaskRecord): unknown;
    /** One task, or the ids of several. */
    openTaskReassignDialog(task: TaskRecord | readonly string[]): unknown;
    openTaskSubmitDialog(task: TaskRecord): unknown;
    /** Without a rule, for a new one. */
    openTaskRecurDialog(rule?: TaskRecurringRule): unknown;
  }
}

const deletionQuestion = (title: string) =>
  `Удалить задачу «${title}»? Она исчезнет полностью — из списков, у исполнителя и из истории. Отменить нельзя.`;

/** Whoever presses one of these again means another change. A second «Принять» would be the same one. */
const REPEATABLE: readonly string[] = ["edit", "reassign"];

/** Any change, where none is named. */
const isUnderWay = ({ waitingOf }: Pick<Tasks, "waitingOf">, id: string | number, action?: string) =>
  waitingOf(id).some((change) => (action ?? change.action) === change.action && change.state !== "refused");

/** The press that would be the same as the one under way. */
export function isPressed(tasks: Pick<Tasks, "waitingOf">, id: string | number, action: string): boolean {
  return !REPEATABLE.includes(action) && isUnderWay(tasks, id, action);
}

/** The next form is to show what this change makes of the task. False where that has to wait for the network. */
async function isThrough(tasks: Tasks, id: string | number, action?: string): Promise<boolean> {
  const isOver = () => !isUnderWay(tasks, id, action);
  if (isOver()) return true;
  const ended = new AbortController();
  const over = new Promise((resolve) => tasks.onChange(() => isOver() && resolve(true), ended.signal));
  if (navigator.onLine) await waitAtMost(over, AT_ONCE_MS);
  ended.abort();
  return isOver();
}

/** Asked at the press: what one's own change makes of the task is no colleague's, and what comes later may be. */
async function asOwnChangeLeaves(tasks: Tasks, task: TaskRecord): Promise<TaskRecord> {
  return ((await isThrough(tasks, task.id)) && tasks.find(task.id)) || task;
}

export async function pressAction(tasks: Tasks, id: string | number, action: string) {
  const { host, writes, find } = tasks;
  if (REPEATABLE.includes(action) && isUnderWay(tasks, id, action)) {
    const isHere = host.capture();
    if (!(await isThrough(tasks, id, action)))
      return host.toast("Ожидает подтверждения предыдущего действия по задаче", "info");
    if (!isHere()) return undefined;
  }
  const task = find(id);
  if (!task) return undefined;

  const actions: Readonly<Record<string, () => unknown>> = {
    take: async () => writes.tell(await writes.act(task, "take", {}), "Задача в работе 💪"),
    async submit() {
      if (task.need_photo) return globals.openTaskSubmitDialog(task);
      const outcome = await writes.act(task, "submit", {});
      const isClosed = find(id)?.status === "done";
      return writes.tell(outcome, isClosed ? "Задача выполнена ✅" : "Сдано на проверку");
    },
    done: async () => writes.tell(await writes.act(task, "done", {}), "Задача принята ✅"),
    return: () => globals.openTaskReturnDialog(task),
    reassign: () => globals.openTaskReassignDialog(task),
    edit: () => globals.openTaskEditDialog(task),
    cancel: () => globals.openTaskCancelDialog(task),
    nudge: async () => writes.tell(await writes.remind(task)),
    duplicate() {
      const { title, descr, priority, need_photo, checklist, assignee, city } = task;
      const copy = { title, descr, priority, need_photo, checklist: checklist.map(({ text }) => text) };
      globals.openTaskDialogWith({ ...copy, ...(assignee && { assignee: { ...assignee, city } }) });
      host.toast("Заполнил как копию — проверь сроки и создай", "success");
    },
    async delete() {
      const renewed = asOwnChangeLeaves(tasks, task);
      const isMeant = await host.confirm(deletionQuestion(task.title), { okLabel: "Удалить", danger: true });
      return isMeant && writes.tell(await writes.remove(await renewed));
    },
  };
  return actions[action]?.();
}
