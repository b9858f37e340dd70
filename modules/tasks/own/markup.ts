/*
 * Builds the markup for a person's own tasks, once as a short block and once as the full sheet.
 * The block gets a list that is already filtered, while the sheet reads the shown tasks and the
 * read's status itself and picks between failure, placeholder, empty and cards. Their buttons
 * share one mark, so opening, showing all and trying again arrive at the same handler.
 */
import type { Html } from "../../../contracts/html";
import type { TaskRecord } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import type { Tasks } from "../core";
import { taskCardHtml } from "../core/card";
import { dueChipHtml, kindBadgeHtml, statusChipHtml } from "../core/look";
import "./own.css";

const SHOWN = 3;

function rowHtml(task: TaskRecord): Html {
  return html`<button class="my-task" type="button" data-record data-key="${task.id}" data-tsk-my-open>
    <span>${kindBadgeHtml(task)}<b>${typed(task.title)}</b>${task.need_photo && html`<span title="Нужно фото-подтверждение"> 📷</span>`}</span>
    <span class="toolbar">${dueChipHtml(task)}${statusChipHtml(task)}</span>
  </button>`;
}

/** `open` are those that are not closed, and at least one. */
export function blockHtml(open: readonly TaskRecord[]): Html {
  // With 5 open tasks the heading says 5, three rows follow and the button offers all 5; with 3 or
  // fewer there is no button.
  const more = { label: `Все задачи (${open.length}) →`, kind: "quiet", marks: { "data-tsk-my-open": true } } as const;
  return html`<h3 class="portal-line"><span>📋 Мои задачи</span><span class="count">${open.length}</span></h3>
    <div class="list">${open.slice(0, SHOWN).map(rowHtml)}</div>
    ${open.length > SHOWN && buttonHtml(more)}`;
}

export function sheetHtml(tasks: Tasks, expandedId: string): Html {
  const own = tasks.shown(tasks.own);
  // A failure takes the sheet over only when there is nothing to show; tasks that are known stay
  // in view.
  if (!own && tasks.own.status.failure) {
    const action = buttonHtml({ label: "Повторить", icon: "refresh-cw", marks: { "data-tsk-my-open": true } });
    return emptyHtml({ icon: "cloud-off", title: "Не удалось загрузить мои задачи", action });
  }
  // Neither tasks nor a failure: the first read is still on its way.
  if (!own) return skeletonHtml(3);
  if (!own.length) {
    return emptyHtml({
      icon: "list-checks",
      title: "Тебе пока ничего не поручили 🎉",
      text: "Появится задача — придёт и сюда",
    });
  }
  // Ids are compared as text, and the empty `expandedId` matches no card.
  return html`${own.map((task) => taskCardHtml(tasks, task, { mode: "my", isOpen: String(task.id) === expandedId }))}`;
}
