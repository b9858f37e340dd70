/*
 * Turns a task and the workspace into the small parts that rows and detail views are built from:
 * action buttons with their marks, the action menu, the due date, the assignee and the progress.
 * An entry of ACTIONS goes through actionMarks, which writes its name and the task's id into data
 * attributes and asks isPressed whether it may be pressed again; menuHtml builds on the same
 * marks. Nothing is stored here: what still waits is read from the workspace's tasks at each
 * drawing, so a repaint is needed for a change to show.
 */
import type { Html } from "../../../contracts/html";
import type { TaskRecord } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { toneClass } from "../../../lib/screen/look/tone";
import { assigneeAvatarHtml } from "../core/look";
import { isPressed } from "../core/press";
import { isClosed, todayIso } from "../core/rules";
import type { Workspace } from "./context";
import { dueLabel } from "./queue";

/** What the list and the inspector share. */

export interface Action {
  /**
   * The name that ends up in the marks and is compared with offlineActions and with waiting
   * writes. It need not be unique: `due` and `edit` both send "edit" and differ in icon and label.
   */
  action: string;
  icon: string;
  label: string;
  isDangerous?: boolean;
}

export const ACTIONS = {
  take: { action: "take", icon: "play", label: "Взять в работу" },
  submit: { action: "submit", icon: "send", label: "Сдать" },
  done: { action: "done", icon: "badge-check", label: "Принять" },
  return: { action: "return", icon: "undo-2", label: "Вернуть на доработку" },
  nudge: { action: "nudge", icon: "bell-ring", label: "Напомнить" },
  due: { action: "edit", icon: "calendar-clock", label: "Изменить срок" },
  edit: { action: "edit", icon: "pencil", label: "Изменить срок и условия" },
  reassign: { action: "reassign", icon: "user-round-cog", label: "Передать" },
  cancel: { action: "cancel", icon: "circle-x", label: "Отменить", isDangerous: true },
  duplicate: { action: "duplicate", icon: "copy", label: "Дублировать" },
  delete: { action: "delete", icon: "trash-2", label: "Удалить", isDangerous: true },
} as const satisfies Record<string, Action>;

/** Nobody reminds themselves: a manager who has got the task goes on with it. */
export function nextStepOf({ offlineActions }: TaskRecord): Action {
  // The order matters when both are on offer: a task that can be taken is taken before it can be
  // handed in. With neither, the step left is a reminder.
  if (offlineActions.includes("take")) return ACTIONS.take;
  return offlineActions.includes("submit") ? ACTIONS.submit : ACTIONS.nudge;
}

/** These wait on the device whatever the task's status. */
const ALWAYS_WAIT: readonly string[] = ["delete", "duplicate"];

/** One that waits on this device, or has just been confirmed, cannot be pressed again. */
export function actionMarks({ tasks }: Workspace, task: TaskRecord, { action }: Action) {
  // `aria-disabled` announces the state but, unlike `disabled`, does not by itself stop a click or
  // take the focus away. Since data-key is the action's name, `due` and `edit` would share a key
  // if set side by side.
  return {
    "data-key": action,
    "data-tbx-action": action,
    "data-tbx-id": String(task.id),
    "data-requires-write": true,
    "aria-disabled": isPressed(tasks, task.id, action) && "true",
  };
}

/**
 * Names of writes after which a task takes no further steps.
 */
const ENDINGS: readonly string[] = ["done", "cancel", "delete"];

/** Also while its end still waits on this device: whatever followed it would be refused. */
export function isOver({ tasks }: Workspace, task: TaskRecord): boolean {
  // Only a write still in the "waiting" state counts. One in another state has no say here, and
  // the record's own status decides through isClosed.
  const isEnding = tasks
    .waitingOf(task.id)
    .some(({ action, state }) => state === "waiting" && ENDINGS.includes(action));
  return isEnding || isClosed(task);
}

export function menuHtml(
  workspace: Workspace,
  task: TaskRecord,
  {
    label,
    icon: name,
    isSmall,
    actions,
  }: { label: string; icon: string; isSmall?: boolean; actions: readonly Action[] },
): Html {
  const items = actions.map((action) => {
    // Deletion and duplication may be saved offline for any task; the other actions depend on what
    // this record lists.
    const mayWait = [...ALWAYS_WAIT, ...task.offlineActions].includes(action.action);
    const marks = {
      ...actionMarks(workspace, task, action),
      "data-task-offline": mayWait ? "available" : "online",
      title: mayWait ? "Можно сохранить без связи" : "Требуется подключение",
    };
    const look = classes("menu-item", action.isDangerous && "tone-bad");
    return html`<button class="${look}" type="button"${marksHtml(marks)}>${icon(action.icon)}${action.label}</button>`;
  });
  // `details` elements with the same name form one group in the browser: opening one menu closes
  // the one open before, with no script.
  return html`<details class="task-menu" name="task-menu" data-key="menu">
    <summary class="${classes("btn btn-icon", isSmall && "btn-sm")}" title="${label}" aria-label="${label}">${icon(name)}</summary>
    <div class="menu">${items}</div>
  </details>`;
}

export function dueHtml(task: TaskRecord): Html {
  // Today is read at drawing time, so a page left open past midnight shows the new day after its
  // next repaint.
  const { text, tone } = dueLabel(task, todayIso());
  return html`<span class="${classes("task-due", toneClass(tone))}">${text}</span>`;
}

export function assigneeHtml({ assignee }: TaskRecord): Html {
  const name = assignee?.name ? typed(assignee.name) : html`<span>Не назначен</span>`;
  return html`<span class="task-person">${assigneeAvatarHtml(assignee ?? { id: "", name: "Не назначен" }, "sm")}${name}</span>`;
}

export const closedOf = (tasks: readonly TaskRecord[]) => tasks.filter(isClosed).length;

/** Those who finished long ago are in no list. The latest record knows how many the whole group is. */
export function progressOf({ view }: Workspace, tasks: readonly TaskRecord[]): [total: number, done: number] {
  // With a city chosen, the records at hand are counted, since the group's own totals take in
  // members from other cities too.
  if (view.city) return [tasks.length, closedOf(tasks)];
  // The list must not be empty, because reduce has no starting value; a Row guarantees one task.
  // On equal times the earlier record stays. If the older one says 2 of 5 and the newer 3 of 5,
  // the result is [5, 3].
  const latest = tasks.reduce((one, other) => (other.updated_at > one.updated_at ? other : one));
  return [latest.group_total, latest.group_done];
}
