/** What is selected, beside the list: a task, a group of them or a person. */
import type { Html } from "../../../contracts/html";
import type { TaskRecord } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { inspectorHtml, sectionHtml } from "../../../lib/screen/look/inspector";
import { timelineHtml } from "../../../lib/screen/look/timeline";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { eventsHtml, filesHtml, statusChipHtml, waitingHtml } from "../core/look";
import { COMMENT_LIMIT, isClosed, todayIso } from "../core/rules";
import { sourceLinkHtml } from "../core/source-link";
import type { Workspace } from "./context";
import {
  ACTIONS,
  type Action,
  actionMarks,
  assigneeHtml,
  dueHtml,
  isOver,
  menuHtml,
  nextStepOf,
  progressOf,
} from "./pieces";
import { countsOf, groupKeyOf, personKeyOf } from "./queue";

/**
 * Shared by all three kinds of inspector. The Escape key looks for this mark and presses the
 * button that has it.
 */
const CLOSE = { "data-tbx-close": true };

/** The tasks that a selection key names, whatever the queue hides. */
export function selectedTasks(tasks: readonly TaskRecord[], key: string): TaskRecord[] {
  // An empty key means no selection and must not reach the comparison below.
  if (!key) return [];
  // The prefix picks how a task is turned into a key, and the whole key is then compared, prefix
  // included. "g:7" yields every task of that group, "42" the task with that id, whether the id is
  // a number or text.
  const keyOf = key.startsWith("g:")
    ? groupKeyOf
    : key.startsWith("p:")
      ? personKeyOf
      : ({ id }: TaskRecord) => `${id}`;
  return tasks.filter((task) => keyOf(task) === key);
}

function actionsOf(task: TaskRecord): { main?: Action; others: Action[] } {
  // The suggested next step is the main action for new and running tasks. For one in review it is
  // passed over, since accepting it is the step there.
  const [{ status }, main] = [task, nextStepOf(task)];
  // Two are renamed because return and delete are reserved words and cannot name a constant.
  const { done, return: giveBack, edit, reassign, cancel, duplicate, delete: remove } = ACTIONS;
  const always = [duplicate, remove];
  if (status === "review") return { main: done, others: [giveBack, reassign, cancel, ...always] };
  if (status === "new") return { main, others: [edit, reassign, cancel, ...always] };
  if (status === "in_progress") return { main, others: [edit, reassign, cancel, giveBack, ...always] };
  // Any other status leaves no main action, just duplicating and deleting.
  return { others: always };
}

function actionsHtml(workspace: Workspace, task: TaskRecord): Html | undefined {
  // Whoever may not manage tasks gets no buttons at all, rather than disabled ones.
  if (!workspace.mayManage()) return undefined;
  const { main, others } = actionsOf(task);
  const menu = { label: "Другие действия", icon: "ellipsis", actions: others };
  return html`${main && buttonHtml({ ...main, kind: "main", marks: actionMarks(workspace, task, main) })}${menuHtml(workspace, task, menu)}`;
}

function checklistHtml(workspace: Workspace, task: TaskRecord): Html | undefined {
  const { id, checklist, checklist_done } = task;
  if (!checklist.length) return undefined;
  // An item is known by its place alone: the index goes into the mark and from there to
  // toggleCheck. Sorting or filtering the items before this step would tick the wrong one.
  const items = checklist.map(({ text, done }, place) => {
    // The box stays visible but disabled for a finished task or without the right to manage, so
    // the progress can still be read.
    const marks = {
      "data-tbx-check": String(id),
      "data-tbx-check-index": place,
      checked: done === 1,
      disabled: isOver(workspace, task) || !workspace.mayManage(),
    };
    return html`<li data-key="${place}"><label class="choice"><input class="check" type="checkbox"${marksHtml(marks)}>${typed(text)}</label></li>`;
  });
  return sectionHtml(
    "Чек-лист",
    html`<ul class="task-checklist">${items}</ul>`,
    `${checklist_done}/${checklist.length}`,
  );
}

/** What was written here and is not in the timeline yet stands at its end. */
function ownCommentsHtml({ tasks }: Workspace, { id }: TaskRecord): Html | undefined {
  // The exact opposite of the filter in taskInspectorHtml. A waiting comment stands here, a
  // refused one goes among the changes at the top, and so no write is shown twice or lost.
  const comments = tasks.waitingOf(id).filter(({ action, state }) => action === "comment" && state !== "refused");
  if (!comments.length) return undefined;
  return timelineHtml(
    comments.map(({ key, body }) => ({
      key,
      icon: "message-circle",
      action: "Комментарий",
      comment: String(body.comment ?? ""),
      time: "ожидает подтверждения сервера",
      isLocal: true,
    })),
  );
}

function timelinePartHtml(workspace: Workspace, task: TaskRecord): Html {
  // Events and failure are independent: after a failed reading both may be present, and then the
  // old events stay with the failure and its button below them.
  const { events, failure } = workspace.tasks.timelines.of(task);
  const own = ownCommentsHtml(workspace, task);
  const retry = buttonHtml({
    label: "Повторить",
    icon: "refresh-cw",
    isSmall: true,
    marks: { "data-tbx-events": task.id },
  });
  // The note about no events needs a timeline that was read and is empty, and no comment of one's
  // own waiting, which would contradict it. Placeholders appear only while there is neither an
  // answer nor a failure.
  const body = html`${events && (events.length ? eventsHtml(events) : !own && html`<p class="note">Событий пока нет.</p>`)}${own}
    ${failure && html`<p class="task-failure" role="alert">${icon("cloud-off")}<span>${failure}</span>${retry}</p>`}
    ${!events && !failure && skeletonHtml(3)}`;
  // Counts what the server has told, not the comments still waiting. Before the first answer there
  // is no number.
  return sectionHtml("Лента задачи", body, events?.length);
}

function taskInspectorHtml(workspace: Workspace, task: TaskRecord): Html {
  const { id, title, descr, city, photos } = task;
  // Writes other than comments belong here in every state, comments only once refused.
  const changes = workspace.tasks
    .waitingOf(id)
    .filter(({ action, state }) => action !== "comment" || state === "refused");
  // The form at the foot works with the screen's handlers: its comment mark gives onSubmit the
  // task's id, and its task mark makes it a place to paste pictures. The field's value comes from
  // the kept draft, which the input handler updates on typing, so a repaint or a look at another
  // task does not lose the text.
  return inspectorHtml({
    key: String(id),
    eyebrow: typed(workspace.cityTitle(city)),
    title: typed(title),
    close: CLOSE,
    status: html`${statusChipHtml(task)}${dueHtml(task)}<span class="push">${assigneeHtml(task)}</span>`,
    actions: actionsHtml(workspace, task),
    sections: html`${waitingHtml(changes)}
      ${descr && sectionHtml("Описание", html`<p class="task-text">${typed(descr)}</p>${sourceLinkHtml(descr)}`)}
      ${checklistHtml(workspace, task)}
      ${photos.length > 0 && sectionHtml("Файлы задачи", filesHtml(task), photos.length)}
      ${timelinePartHtml(workspace, task)}`,
    foot:
      !isOver(workspace, task) &&
      workspace.mayManage() &&
      html`<form data-tbx-comment-form="${id}" data-tsk-id="${id}">
        ${iconButtonHtml({ label: "Прикрепить фото или файл", icon: "paperclip", kind: "quiet", marks: { "data-tsk-attach": String(id) } })}
        <input class="input" type="text" maxlength="${COMMENT_LIMIT}" placeholder="Комментарий к задаче" aria-label="Комментарий к задаче"
          autocomplete="off" enterkeyhint="send" value="${workspace.tasks.comments.of(id)}" data-tbx-comment="${id}">
        <button class="btn btn-icon" type="submit" aria-label="Отправить" title="Отправить">${icon("send")}</button>
      </form>`,
  });
}

function linkRowHtml(task: TaskRecord, name: Html): Html {
  // The mark holds the bare id without a prefix, so a press turns the selection from the group or
  // person to this one task. The screen handles it like a press on a row of the list.
  return html`<li data-record data-key="${task.id}"><button class="task-link" type="button" data-tbx-select="${task.id}">
    ${name}<span class="task-link-facts">${statusChipHtml(task)}${dueHtml(task)}</span>${icon("chevron-right")}</button></li>`;
}

function groupInspectorHtml(workspace: Workspace, key: string, tasks: readonly TaskRecord[]): Html {
  // The total comes first in the result, though the page shows it second: five tasks with two
  // finished arrive as 5 and 2 and read "2/5". The tasks handed in are those within the city and
  // the search, so members outside them are not listed.
  const [total, done] = progressOf(workspace, tasks);
  return inspectorHtml({
    key,
    eyebrow: "Групповая задача",
    title: typed(tasks[0]?.title ?? ""),
    close: CLOSE,
    sections: html`<div class="task-share"><p><strong class="figure">${done}/${total}</strong> <span>исполнителей завершили</span></p>${meterHtml({ value: done, of: total, tone: "good" })}</div>
      ${sectionHtml("Исполнители", html`<ul class="task-links">${tasks.map((task) => linkRowHtml(task, assigneeHtml(task)))}</ul>`, tasks.length)}`,
  });
}

function personInspectorHtml({ cityTitle }: Workspace, key: string, tasks: readonly TaskRecord[]): Html {
  const { active, overdue, review } = countsOf(tasks, todayIso());
  // Closed tasks were selected with the person as well, and are dropped here so that the list and
  // its number cover open work only.
  const open = tasks.filter((task) => !isClosed(task));
  // The tasks share one person's key, so the first can speak for all of them. Without a name a
  // general title is used.
  const name = tasks[0]?.assignee?.name;
  // The tone is given only to a count above zero: three overdue tasks are marked as bad, none are
  // left plain.
  const figure = (count: number, word: string, tone = "") =>
    html`<div><strong class="figure ${count > 0 && tone}">${count}</strong><span class="note">${word}</span></div>`;
  const links = open.map((task) => linkRowHtml(task, html`<span class="task-link-title">${typed(task.title)}</span>`));
  return inspectorHtml({
    key,
    eyebrow: typed(cityTitle(tasks[0]?.city ?? "")),
    title: name ? typed(name) : "Сотрудник",
    close: CLOSE,
    sections: html`<div class="task-figures">${figure(active, "активно")}${figure(overdue, "просрочено", "tone-bad")}${figure(review, "на проверке", "tone-info")}</div>
      ${sectionHtml(
        "Активные задачи",
        open.length ? html`<ul class="task-links">${links}</ul>` : html`<p class="note">Активных задач нет.</p>`,
        open.length,
      )}`,
  });
}

/** Without a selection the list has the whole width. */
export function selectionHtml(workspace: Workspace): Html | undefined {
  const { selected } = workspace.view;
  // Taken from the city and search, not the queue, by the same rule that repaint uses to drop a
  // selection. Before the first read the list is empty, so nothing is shown even if a key is set.
  const tasks = selectedTasks(workspace.scoped() ?? [], selected);
  const [first] = tasks;
  if (!first) return undefined;
  // The same prefixes as in selectedTasks. A new kind of key has to be added in both places, or it
  // would be taken for a task's id.
  if (selected.startsWith("g:")) return groupInspectorHtml(workspace, selected, tasks);
  if (selected.startsWith("p:")) return personInspectorHtml(workspace, selected, tasks);
  return taskInspectorHtml(workspace, first);
}
