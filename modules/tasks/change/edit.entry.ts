// The dialog in which a manager changes what an open task asks for.
import type { TaskCheck, TaskPriority, TaskRecord } from "../../../contracts/tasks";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { patch } from "../../../lib/dom/patch";
import { TASK_PRIORITIES } from "../../../lib/domain/task-words";
import { bindActions } from "../../../lib/screen/actions";
import { tasksOf } from "../core";
import { checklistPart, createChecklistEditor } from "../core/checklist-editor";
import { priorityHtml } from "../core/look";
import { PRIORITIES } from "../core/rules";
import { createTaskDialog } from "./task-dialog";
import "../../../lib/screen/look/editor.css";
import "./change.css";

/** The form changes texts, never ticks: those that were made meanwhile stay, and without a changed text nothing is sent. */
export function mergedChecklist(edited: TaskCheck[], opened: TaskCheck[], present: TaskCheck[]): TaskCheck[] {
  // Only the texts in their order are compared, so adding, removing, rewording or moving an item
  // counts as a change, while a tick does not.
  const textsOf = (items: TaskCheck[]) => JSON.stringify(items.map(({ text }) => text));
  if (textsOf(edited) === textsOf(opened)) return opened;
  // Matches are spliced out of a copy, which leaves the given array whole and lets each present
  // item be used once. With two present items "A", the first ticked and the second not, two edited
  // "A" get true and then false, not true twice.
  const left = [...present];
  return edited.map((item) => {
    const place = left.findIndex(({ text }) => text === item.text);
    // An item with no match, such as a new or reworded one, falls back to itself and so keeps the
    // tick state the editor gave it.
    const [same = item] = place < 0 ? [] : left.splice(place, 1);
    return { text: item.text, done: same.done };
  });
}

export default defineEntry({
  offers: ["openTaskEditDialog"],
  mount(host) {
    const tasks = tasksOf(host);
    const elements = findElements({
      taskEditDialog: "dialog",
      taskEditTitle: "input",
      taskEditDescr: "textarea",
      taskEditDue: "input",
      taskEditDueTime: "input",
      taskEditNeedPhoto: "input",
      taskEditPrio: "element",
      taskEditPrioValue: "input",
      taskEditChecklist: "element",
    });
    const checklist = createChecklistEditor(host, elements.taskEditChecklist);

    // The input holds the choice. A value that is not in the list reads as normal, so the body
    // gets a known priority whatever the input contains.
    const priority = (): TaskPriority =>
      PRIORITIES.find((each) => each === elements.taskEditPrioValue.value) ?? "normal";

    // The input has to be written before the buttons are drawn, because priority() reads it back.
    // In the other order the buttons would show the previous choice.
    function choosePriority(chosen: string): void {
      elements.taskEditPrioValue.value = chosen;
      patch(elements.taskEditPrio, priorityHtml(priority()));
    }

    const open = createTaskDialog(tasks, elements.taskEditDialog, {
      fill(task: TaskRecord) {
        elements.taskEditTitle.value = task.title;
        elements.taskEditDescr.value = task.descr;
        elements.taskEditDue.value = task.due_date;
        elements.taskEditDueTime.value = task.due_time;
        elements.taskEditNeedPhoto.checked = task.need_photo;
        choosePriority(task.priority);
        checklist.set(task.checklist);
      },
      // Ticks come from the task as the store holds it at the moment of saving, not from the
      // opened copy. If the store no longer has the task, the list of present items is empty and
      // the editor's own tick states are used.
      read: (fields, task) => ({
        title: fields.text("title", "Название не может быть пустым"),
        descr: fields.text("descr"),
        due_date: fields.text("due_date", "Укажи срок"),
        due_time: fields.text("due_time"),
        priority: priority(),
        need_photo: fields.checked("need_photo"),
        checklist: mergedChecklist(checklist.items(), task.checklist, tasks.find(task.id)?.checklist ?? []),
      }),
      send: (body, task) => tasks.writes.edit(task, body),
      parts: {
        taskEditPrioValue: {
          place: elements.taskEditPrio.parentElement ?? elements.taskEditPrio,
          text: priority,
          put: choosePriority,
          say: (value) => TASK_PRIORITIES[value as TaskPriority],
        },
        checklist: checklistPart(elements.taskEditChecklist, checklist),
      },
      // The sent values are laid over the opened task, so the next save compares its checklist
      // with the one just sent.
      saved: (body, task) => ({ ...task, ...body }),
      success: "Задача обновлена",
      queued: "Правки сохранены на устройстве · ожидают подтверждения",
    });
    bindActions(host, elements.taskEditDialog, { click: { "tsk-prio": choosePriority } });

    return { openTaskEditDialog: open };
  },
});
