/*
 * Builds the markup of one task card, folded or open, from the task record and the mode it is
 * viewed in. The head and the waiting line are drawn in both states, while the body is put
 * together only for an open card. Parts with nothing to show return undefined and leave no markup.
 * What the viewer may do is worked out by powersOver, which the checklist, the composer and the
 * buttons consult, so a change there moves all three. Presses are not handled here: the data-tsk
 * marks carry the ids and places that the handlers in card-actions read.
 */
import type { Html } from "../../../contracts/html";
import type { TaskRecord } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { cityTitleByCode } from "../../../lib/domain/city";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import type { Tasks } from ".";
import {
  assigneeAvatarHtml,
  checklistChipHtml,
  dueChipHtml,
  eventsHtml,
  filesHtml,
  groupChipHtml,
  historyHtml,
  kindBadgeHtml,
  statusChipHtml,
  waitingHtml,
} from "./look";
import { isPressed } from "./press";
import { COMMENT_LIMIT, canManageTasks, isAssignedTo, isClosed } from "./rules";
import { sourceLinkHtml } from "./source-link";
import "./card.css";

/** "my": the viewer's own tasks. "manage": a manager's view of anybody's. */
type CardMode = "my" | "manage";

/**
 * Longest description, in characters, that starts unfolded; PREVIEW below separately limits the
 * summary line.
 */
const OPEN_DESCRIPTION = 80;
const PREVIEW = 60;

/**
 * In "my" mode the task counts as the viewer's without looking at the assignee, so the caller must
 * pass only such tasks; in "manage" the assignee decides. Manager powers exist in "manage" alone,
 * whatever the viewer's role.
 */
function powersOver({ host }: Tasks, task: TaskRecord, mode: CardMode) {
  // A read-only observer, or somebody viewing as another without testWrite, loses isMine even on
  // tasks assigned to them.
  const isReader =
    globalThis.TarkelObserverMode?.isReadOnly() || (host.state.portalAs && !host.state.profile?.testWrite);
  return {
    isMine: !isReader && (mode === "my" || isAssignedTo(host, task)),
    isBoss: mode === "manage" && canManageTasks(host),
  };
}

/** In the order in which they stand; the first is the next step. */
function actionsFor({ status, need_photo }: TaskRecord, { isMine, isBoss }: ReturnType<typeof powersOver>) {
  const isIn = (...statuses: string[]) => statuses.includes(status);
  // Both powers can hold at once: a manager who is also the assignee of an in_progress task gets
  // submit, edit, nudge, reassign, cancel, duplicate and delete, in that order. For a done task
  // only duplicate and delete remain, and without isBoss nothing does.
  const actions: [isOffered: boolean, action: string, label: string, kind?: "main" | "danger"][] = [
    [isMine && isIn("new"), "take", "Взял в работу", "main"],
    [isMine && isIn("in_progress"), "submit", need_photo ? "Сдать с фото" : "Сдать", "main"],
    [isBoss && isIn("review"), "done", "Принять", "main"],
    [isBoss && isIn("review"), "return", "Вернуть с комментарием"],
    [isBoss && isIn("new", "in_progress"), "edit", "Изменить"],
    [isBoss && isIn("new", "in_progress"), "nudge", "Напомнить"],
    [isBoss && isIn("new", "in_progress", "review"), "reassign", "Передать"],
    [isBoss && isIn("new", "in_progress", "review"), "cancel", "Отменить задачу", "danger"],
    [isBoss, "duplicate", "Дублировать"],
    [isBoss, "delete", "Удалить", "danger"],
  ];
  return actions.filter(([isOffered]) => isOffered);
}

function actionsHtml(tasks: Tasks, task: TaskRecord, mode: CardMode): Html | undefined {
  const actions = actionsFor(task, powersOver(tasks, task, mode));
  // Happens for an assignee whose task is in review, for example; returning here avoids an empty
  // toolbar.
  if (!actions.length) return undefined;
  // Each button carries the action and the task's id in separate marks, because the click handler
  // needs both. A pressed one gets aria-disabled instead of disabled, which keeps it focusable but
  // does not stop clicks by itself.
  return html`<div class="toolbar task-actions">${actions.map(([, action, label, kind]) => {
    const marks = {
      "data-key": action,
      "data-tsk-act": action,
      "data-tsk-act-id": String(task.id),
      "aria-disabled": isPressed(tasks, task.id, action) && "true",
    };
    return buttonHtml({ label, kind, marks });
  })}</div>`;
}

function descriptionHtml(descr: string): Html | undefined {
  if (!descr) return undefined;
  const [line = ""] = descr.split("\n");
  // The cut applies to the first line, but the ellipsis depends on the whole text, so a short
  // first line followed by much more still shows that there is more. A single line of 70
  // characters gives 60 and "…", and starts open because 70 is within 80.
  const preview = line.slice(0, PREVIEW) + (descr.length > PREVIEW ? "…" : "");
  return html`<details class="task-descr"${descr.length <= OPEN_DESCRIPTION && html` open`}>
    <summary><b>Описание</b> <span class="note">${typed(preview)}</span></summary>
    <p class="task-text">${typed(descr)}</p>${sourceLinkHtml(descr)}
  </details>`;
}

function checklistHtml(tasks: Tasks, task: TaskRecord, mode: CardMode): Html | undefined {
  if (!task.checklist.length) return undefined;
  const { isMine, isBoss } = powersOver(tasks, task, mode);
  // Ticking is open to the assignee and to a manager until the task is closed; others see the same
  // boxes disabled.
  const isLocked = isClosed(task) || !(isMine || isBoss);
  // The place in the array is the item's only identity here: it goes into data-tsk-check-idx and
  // comes back as the number given to toggleCheck, so items must be drawn in the record's order,
  // unfiltered.
  return html`<ul class="task-checks">${task.checklist.map(
    ({ text, done }, place) => html`<li data-key="${place}"><label class="choice">
      <input class="check" type="checkbox" data-tsk-check="${task.id}" data-tsk-check-idx="${place}"${done && html` checked`}${isLocked && html` disabled`}>
      ${typed(text)}</label></li>`,
  )}</ul>`;
}

/** Until it has come, and where it can't, what the task itself says of its past keeps the place of the buttons beneath. */
function timelinePartHtml({ timelines }: Tasks, task: TaskRecord): Html {
  const { events } = timelines.of(task);
  // An empty list is treated like one that has not come: both fall back to the history in the
  // task.
  return events?.length ? eventsHtml(events) : historyHtml(task);
}

function composerHtml(tasks: Tasks, task: TaskRecord, mode: CardMode): Html | undefined {
  const { isMine, isBoss } = powersOver(tasks, task, mode);
  // The same condition as the checklist's lock, but here the whole composer disappears instead of
  // being disabled.
  if (isClosed(task) || !(isMine || isBoss)) return undefined;
  const { id } = task;
  const attach = {
    label: "Прикрепить фото или файл",
    icon: "paperclip",
    kind: "quiet",
    marks: { "data-tsk-attach": String(id) },
  } as const;
  const send = {
    label: "Отправить комментарий",
    icon: "send",
    marks: { "data-tsk-comment-send": String(id), "data-requires-write": true },
  };
  // The field starts from the kept draft, so unsent text returns when a card is folded and opened
  // again. Its data-tsk-cbox mark must hold the task's id, since both the draft handler and the
  // send button find the field through it.
  return html`<div class="task-composer">${iconButtonHtml(attach)}
    <input class="input" type="text" maxlength="${COMMENT_LIMIT}" placeholder="Написать…" aria-label="Комментарий к задаче"
      autocomplete="off" enterkeyhint="send" value="${tasks.comments.of(id)}" data-tsk-cbox="${id}">${iconButtonHtml(send)}
  </div>`;
}

function whoHtml({ host }: Tasks, task: TaskRecord, mode: CardMode): Html | undefined {
  const { author_name, assignee, city, city_title } = task;
  // One's own list names who gave the task, or nothing if the author is unknown; the manager's
  // view below names the assignee, with a dash for none, and the city.
  if (mode === "my")
    return author_name ? html`<span class="note"><span>от</span> ${typed(author_name)}</span>` : undefined;
  // The title in the record wins; the lookup by code serves only when it is empty or absent.
  const place = city_title || cityTitleByCode(host.state.cities, city);
  return html`<span class="task-who">${assigneeAvatarHtml(assignee, "sm")}${assignee ? typed(assignee.name) : "—"}</span>${
    place && html`<span class="note">${place}</span>`
  }`;
}

export function taskCardHtml(
  tasks: Tasks,
  task: TaskRecord,
  { mode, isOpen }: { mode: CardMode; isOpen: boolean },
): Html {
  const { id, title, priority, need_photo } = task;
  const look = classes("tsk-card", "card", `is-${priority}`, isOpen && "is-open", isClosed(task) && "is-closed");
  return html`<article class="${look}" data-key="${id}" data-tsk-id="${id}"${rowName(title)}>
    <button class="tsk-head" type="button" data-tsk-toggle="${id}" aria-expanded="${String(isOpen)}">
      <span class="tsk-title">${kindBadgeHtml(task)}<b>${typed(title)}</b>${need_photo && html` <span title="Нужно фото-подтверждение">📷</span>`}</span>
      <span class="tsk-facts">${whoHtml(tasks, task, mode)}${groupChipHtml(task)}${checklistChipHtml(task)}${dueChipHtml(task)}${statusChipHtml(task)}</span>
      ${icon(isOpen ? "chevron-up" : "chevron-down", "tsk-arrow")}
    </button>
    ${waitingHtml(tasks.waitingOf(id))}
    ${
      isOpen &&
      html`<div class="stack tsk-body">${descriptionHtml(task.descr)}${checklistHtml(tasks, task, mode)}${timelinePartHtml(tasks, task)}${filesHtml(task)}${composerHtml(tasks, task, mode)}${actionsHtml(tasks, task, mode)}</div>`
    }
  </article>`;
}
