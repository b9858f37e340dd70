/*
 * Turns task records, timeline events and the changes waiting on this device into markup, and
 * keeps no state of its own. Pieces that may have nothing to show, such as the due date, files or
 * group, answer undefined instead of an empty shell. A timeline has one path: `eventsHtml` draws
 * the events it is given, and `historyHtml` builds such events from the record's own times and
 * hands them to it. Wording comes mostly from the shared tables of statuses, priorities and
 * actions, while `EVENTS` holds the look of timeline entries.
 */
import type { Html } from "../../../contracts/html";
import type { TaskFile, TaskPerson, TaskPriority, TaskRecord } from "../../../contracts/tasks";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { dayAndMonth } from "../../../lib/domain/calendar";
import { addDaysIso, isIsoDate } from "../../../lib/domain/dates";
import { brWhen } from "../../../lib/domain/moments";
import { photoUrlOf } from "../../../lib/domain/people";
import { TASK_ACTIONS, TASK_PRIORITIES, TASK_STATUSES } from "../../../lib/domain/task-words";
import { DAY_MS } from "../../../lib/durations";
import { chipHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import { avatarHtml } from "../../../lib/screen/look/person";
import { timelineHtml } from "../../../lib/screen/look/timeline";
import type { Tone } from "../../../lib/screen/look/tone";
import type { ShownEvent } from "./parse";
import { isClosed, PRIORITIES, todayIso } from "./rules";
import type { WaitingChange } from "./waiting";
import "./look.css";

/** Pieces of a task that cards, rows, the inspector and the dialogs share. All are markup from records. */

const EVENTS: Readonly<Record<string, { icon: string; label: string; tone: Tone } | undefined>> = {
  created: { icon: "plus", label: "Поручена", tone: "muted" },
  take: { icon: "play", label: "Взята в работу", tone: "muted" },
  submit: { icon: "send", label: "Сдана на проверку", tone: "info" },
  return: { icon: "undo-2", label: "Возвращена", tone: "warn" },
  done: { icon: "badge-check", label: "Принята", tone: "good" },
  comment: { icon: "message-circle", label: "Комментарий", tone: "muted" },
  edited: { icon: "pencil", label: "Изменена", tone: "muted" },
  nudge: { icon: "bell-ring", label: "Отправлено напоминание", tone: "warn" },
  cancel: { icon: "x", label: "Отменена", tone: "bad" },
  cancelled: { icon: "x", label: "Отменена", tone: "bad" },
  attach: { icon: "paperclip", label: "Прикреплены файлы", tone: "muted" },
  reassign: { icon: "arrow-right-left", label: "Передана", tone: "muted" },
};

/** The choice in every form; its buttons carry `data-tsk-prio`. */
export function priorityHtml(chosen: TaskPriority): Html {
  const choices = PRIORITIES.map((value) => ({ value, label: TASK_PRIORITIES[value] }));
  return segmentsHtml({ label: "Приоритет", mark: "data-tsk-prio", chosen, choices });
}

export const statusChipHtml = ({ status }: Pick<TaskRecord, "status">): Html =>
  chipHtml(TASK_STATUSES[status].label, TASK_STATUSES[status].tone);

/** «5 января». */
function dateShort(iso: string): string {
  // What is not an ISO date is shown as it stands instead of being dropped.
  return isIsoDate(iso) ? dayAndMonth(iso) : iso;
}

function daysBetween(from: string, to: string): number {
  // From 2025-01-03 to 2025-01-05 gives 2, and a `from` after `to` gives 0. A date that cannot be
  // parsed gives NaN, which the caller treats like 0.
  return Math.max(0, Math.round((Date.parse(to) - Date.parse(from)) / DAY_MS));
}

/**
 * The order of the checks decides: done comes first, then overdue, and only then how near the day
 * is.
 */
export function dueChipHtml(task: TaskRecord, today = todayIso()): Html | undefined {
  const { due_date, due_time, status, overdue } = task;
  if (!due_date) return undefined;
  const time = due_time && html` ${due_time}`;
  // Before the overdue check, so a task that was finished late shows its date quietly and not as a
  // delay.
  if (status === "done") return chipHtml(dateShort(due_date), "muted", "calendar-check");
  // Lateness is taken from the record, not worked out from the date. A closed task skips this and
  // gets one of the plain chips below.
  if (overdue && !isClosed(task)) {
    const days = daysBetween(due_date, today);
    // A task that became overdue today has 0 days, and then the number is left out instead of
    // reading «0 дн.».
    return chipHtml(days ? `просрочено ${days} дн.` : "просрочено", "bad", "alarm-clock");
  }
  if (due_date === today) return chipHtml(["сегодня", time], "warn", "calendar-clock");
  if (due_date === addDaysIso(today, 1)) return chipHtml(["завтра", time], "muted", "calendar");
  // Also takes past dates of tasks that are closed or not marked overdue, so «до» may name a day
  // already gone.
  return chipHtml([`до ${dateShort(due_date)}`, time], "muted", "calendar");
}

export function assigneeAvatarHtml(person: TaskPerson | null, size?: "sm" | "lg"): Html {
  // No person gives an empty id and name, so a task without an assignee still gets an avatar.
  const { id = "", name = "", avatar } = person ?? {};
  // `||` and not a default value, so an empty `avatar` falls back to the photo address as well.
  return avatarHtml({ name, photo: avatar || photoUrlOf(id), size });
}

/** Made by a rule, or by the system itself. */
export function kindBadgeHtml({ recurring_id, auto_key }: TaskRecord): Html | undefined {
  // Checked first: a task with both marks shows only that of the rule.
  if (recurring_id) return html`<span class="task-kind" title="Регулярная задача">${icon("repeat")}</span>`;
  return auto_key ? html`<span class="task-kind" title="Создана автоматически">${icon("bot")}</span>` : undefined;
}

export function checklistChipHtml({ checklist_total: total, checklist_done }: TaskRecord): Html | undefined {
  if (!total) return undefined;
  // Kept within 0 and the total, whatever the record says: 7 of 5 shows as 5/5 and counts as
  // complete, -1 of 5 as 0/5.
  const done = Math.min(Math.max(checklist_done, 0), total);
  const chip = chipHtml(`${done}/${total}`, done === total ? "good" : "muted", "list-checks");
  return html`<span title="Чек-лист: готово ${done} из ${total}">${chip}</span>`;
}

export function groupChipHtml({ group_key, group_total: total, group_done }: TaskRecord): Html | undefined {
  // A group of one has no progress worth showing beside the task's own status.
  if (!group_key || total <= 1) return undefined;
  const done = Math.min(Math.max(group_done, 0), total);
  return html`<span class="task-group" title="Групповая задача: выполнили ${done} из ${total}">${icon("users")}${done}/${total}
    ${meterHtml({ value: done, of: total, tone: "good" })}</span>`;
}

const isPicture = ({ mime }: TaskFile) => mime.startsWith("image/");

/**
 * Only files that are no pictures get here. An empty or unknown type ends at the paperclip, while
 * text/csv gets the text icon by its prefix.
 */
function fileIcon(mime: string): string {
  if (mime === "application/pdf") return "file-text";
  if (mime === "application/zip" || mime === "application/x-ole-storage") return "archive";
  if (mime.startsWith("video/")) return "video";
  return mime.startsWith("text/") ? "file-text" : "paperclip";
}

/** A thumbnail opens the viewer: `cardActions` has its handler. */
export function filesHtml({ id, photos }: TaskRecord): Html | undefined {
  if (!photos.length) return undefined;
  // `place` is the index among all `photos`, taken before the documents are left out. With a PDF
  // first and two pictures after it, the buttons carry 1 and 2. Numbering the pictures alone would
  // point a click at the wrong file.
  const pictures = photos.flatMap((file, place) => (isPicture(file) ? [{ ...file, place }] : []));
  const documents = photos.filter((file) => !isPicture(file));
  return html`${
    pictures.length > 0 &&
    html`<div class="task-pictures">${pictures.map(
      ({
        url,
        place,
      }) => html`<button type="button" data-key="${url}" data-tsk-photo="${place}" data-tsk-photo-task="${id}" aria-label="Фото">
        <img src="${url}" alt="" loading="lazy"></button>`,
    )}</div>`
  }${documents.map(
    ({ url, mime, name }) =>
      html`<a class="task-file" data-key="${url}" href="${url}" download="${name}">${icon(fileIcon(mime))}${name ? typed(name) : "файл"}</a>`,
  )}`;
}

/** Oldest first, as the server sends them. */
export function eventsHtml(events: readonly ShownEvent[]): Html {
  // The place serves as the key. It stays the same for earlier events as long as new ones are
  // added at the end.
  return timelineHtml(
    events.map(({ kind, actor_name, comment, created_at }, place) => {
      // A kind that the table lacks is shown by its own name with a neutral circle, and an empty
      // one as «Событие», so no event is left out.
      const { icon: name, label, tone } = EVENTS[kind] ?? { icon: "circle", label: kind || "Событие", tone: "muted" };
      // A comment is headed by its author's name, and the author is then emptied so that the name
      // does not appear twice. A comment without a name is headed by its label, like the other
      // kinds.
      const [action, author] = kind === "comment" && actor_name ? [typed(actor_name), ""] : [label, actor_name];
      return { key: String(place), icon: name, tone, action, author, comment, time: brWhen(created_at) };
    }),
  );
}

/** What the record itself tells, for when its timeline cannot be read. */
export function historyHtml(task: TaskRecord): Html {
  // A step without a time has not happened and is left out, so a task that was only taken shows
  // two entries. The order is fixed here and not sorted by time, and only the creation has a name
  // to show.
  const steps = [
    { kind: "created", created_at: task.created_at, actor_name: task.author_name },
    { kind: "take", created_at: task.taken_at },
    { kind: "submit", created_at: task.submitted_at },
    { kind: "done", created_at: task.done_at },
  ].flatMap(({ created_at, actor_name = "", kind }) =>
    created_at ? [{ kind, created_at, actor_name, comment: "" }] : [],
  );
  // The last comment has no time of its own here, so it stands below the steps and not among them.
  return html`${eventsHtml(steps)}${task.last_comment && html`<p class="task-returned">${icon("undo-2")}${typed(task.last_comment)}</p>`}`;
}

/** The task's changes on this device: dashed while they wait, with the reason once they are refused. */
export function waitingHtml(changes: readonly WaitingChange[]): Html | undefined {
  // A waiting tick shows in its box.
  const shown = changes.filter(
    ({ state, action }) => state === "refused" || (state === "waiting" && action !== "check"),
  );
  // When only ticks wait there is no block at all. A refused tick does count, as its box alone
  // could not tell why it went back.
  if (!shown.length) return undefined;
  // A refused change brings its reason and is announced as an alert, while a waiting one has only
  // the fixed text. An action that has no word in the table is called «Изменение».
  return html`<div class="task-waiting">${shown.map(({ key, action, state, message }) => {
    const title = TASK_ACTIONS[action] ?? "Изменение";
    return state === "refused"
      ? html`<p class="tone-bad" data-key="${key}" role="alert">${icon("circle-alert")}<span>${title} · ${message}</span></p>`
      : html`<p data-key="${key}">${icon("clock")}<span>${title} · ожидает подтверждения сервера</span></p>`;
  })}</div>`;
}
