// A manager cancels an open task, or sends a handed in one back to work.
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { typed } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { tasksOf } from "../core";
import { createTaskDialog } from "./task-dialog";

/**
 * The names in offers equal the keys of the object that mount returns, so a rename has to touch
 * both places.
 */
export default defineEntry({
  offers: ["openTaskCancelDialog", "openTaskReturnDialog"],
  mount(host) {
    const tasks = tasksOf(host);
    const elements = findElements({
      taskCancelDialog: "dialog",
      taskCancelHint: "element",
      taskReturnDialog: "dialog",
      taskReturnHint: "element",
    });

    const openTaskCancelDialog = createTaskDialog(tasks, elements.taskCancelDialog, {
      fill({ title }) {
        paintText(elements.taskCancelHint, `«${title}» останется в истории со статусом «Отменена».`);
      },
      // No message is passed here, unlike the return dialog's read, because a cancellation may go
      // without a reason.
      read: (fields) => fields.text("comment"),
      // An empty comment is left out of the body altogether, so the cancel write carries either a
      // real comment or no such key.
      send: (comment, task) => tasks.writes.act(task, "cancel", comment ? { comment } : {}),
      success: "Задача отменена и сохранена в истории",
    });

    const openTaskReturnDialog = createTaskDialog(tasks, elements.taskReturnDialog, {
      // The void drops paint's result, so fill hands nothing back.
      fill: ({ title }) => void paint(elements.taskReturnHint, typed(title)),
      read: (fields) => fields.text("comment", "Комментарий обязателен — напиши, что переделать"),
      // The comment goes unconditionally, since read above words it as mandatory.
      send: (comment, task) => tasks.writes.act(task, "return", { comment }),
      success: "Вернул в работу с комментарием",
    });

    return { openTaskCancelDialog, openTaskReturnDialog };
  },
});
