/*
 * Draws a saved task as a folding card: a summary that is there at all times, and a body with
 * checklist, work form, reassignment and edit form once the card is open. It works from two states
 * of the task: latest decides what is shown and offered, opened fills the edit form. An action
 * that the task offers gets its button, and permits then disables it according to what already
 * waits in the queue. The functions return markup and change nothing; forms, buttons and boxes
 * carry data attributes by which they can be found.
 */
import type { Html } from "../../../contracts/html";
import type { EffectiveTask, TaskAction } from "../../../contracts/offline-resources";
import type { OutboxEntry } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { byName } from "../../../lib/domain/people";
import { SINGLE_TASK_ACTIONS, TASK_PRIORITIES, TASK_STATUSES } from "../../../lib/domain/task-words";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { type Button, buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { operationOf } from "../resources/admission";
import { asList } from "../resources/forms";
import { changesList } from "./checklist";

/**
 * One task in the states that the card needs side by side. A place in ticks is an index into
 * latest.checklist.
 */
export interface TaskCard {
  /** As the person sees it in the form. Commands are compared with this state. */
  opened: EffectiveTask;
  /** With all that waits folded in. */
  latest: EffectiveTask;
  /** What of this task is still on its way. */
  waiting: readonly OutboxEntry[];
  /** Ticks that are not stored yet or could not be, by place. */
  ticks: Map<number, { done: boolean; isFailed: boolean }>;
  /**
   * A closed card is drawn without its body, so it has no form fields in the page.
   */
  isOpen: boolean;
}

interface CardContext {
  isBusy: boolean;
  isWritable: boolean;
  /** The saved people to whom a task can be given. */
  catalog: Reply | undefined;
  /**
   * Names a city when the task has no title for it, and the city of each person in the
   * reassignment list.
   */
  placeOf(city: unknown): string;
}

/** After these the task is over, or somebody else's. */
const ENDINGS = ["done", "cancel", "reassign"];

/**
 * The buttons of the work form, in the order they are drawn. They share its comment and files;
 * edit and reassign have forms of their own.
 */
const BUTTONS: readonly (Pick<Button, "label" | "kind"> & { action: TaskAction })[] = [
  { action: "take", label: "Взять в работу · в очередь", kind: "main" },
  { action: "submit", label: "Сдать на проверку · в очередь", kind: "main" },
  { action: "done", label: "Принять задачу · в очередь", kind: "main" },
  { action: "attach", label: "Прикрепить выбранные · в очередь" },
  { action: "return", label: "Вернуть в работу · в очередь" },
  { action: "cancel", label: "Отменить задачу · в очередь", kind: "danger" },
];

const EXTRA_FIELDS = ["due_date", "due_time", "priority", "need_photo"] as const;
type ExtraField = (typeof EXTRA_FIELDS)[number];

/**
 * Filtering the constant and not the task's list fixes the order and drops unknown names:
 * ["priority", "due_date", "other"] gives due_date, then priority.
 */
export function extraFieldsOf({ offlineEditFields }: EffectiveTask): ExtraField[] {
  return EXTRA_FIELDS.filter((name) => asList(offlineEditFields).includes(name));
}

const isOffered = ({ latest }: TaskCard, action: string) => latest.offlineActions?.includes(action) === true;

/**
 * Tells whether an action may be queued now. It has to be offered, must not repeat a waiting one
 * if it is among SINGLE_TASK_ACTIONS, and nothing that waits may end the task: with a "cancel" in
 * the queue even a comment is refused.
 */
export function permits(card: TaskCard, action: string): boolean {
  const waiting = card.waiting.map(operationOf);
  const isWaiting = SINGLE_TASK_ACTIONS.includes(action) && waiting.includes(action);
  return isOffered(card, action) && !isWaiting && !waiting.some((each) => ENDINGS.includes(asText(each)));
}

function checksHtml(card: TaskCard, { isWritable }: CardContext): Html {
  const { latest, waiting, ticks } = card;
  const checklist = latest.checklist ?? [];
  // Boxes are known by their place. While a waiting edit changes the list, place 1 may be another
  // item by the time the server has it, so all boxes are locked.
  const isMoving = waiting.some(({ body }) => changesList(body.checklist, checklist));
  const isLocked = !isWritable || isMoving || !permits(card, "check");
  const rows = checklist.map(({ text, done }, index) => {
    // A tick not stored yet goes before the task's own state. With ?? an untick counts as well:
    // false stays false, where || would fall back to done.
    const marks = { "data-task-check": index, checked: ticks.get(index)?.done ?? Boolean(done), disabled: isLocked };
    return html`<label class="choice"><input class="check" type="checkbox"${marksHtml(marks)}><span>${typed(text)}${
      ticks.get(index)?.isFailed && html` <span class="is-bad">не сохранено</span>`
    }</span></label>`;
  });
  const hint = "Чек-лист изменён · отметки откроются, когда сервер подтвердит его";
  // An empty checklist draws no group, yet the note can still appear when a waiting edit is about
  // to fill it.
  return html`${rows.length > 0 && html`<div role="group" aria-label="Чек-лист">${rows}</div>`}${isMoving && html`<p class="note">${hint}</p>`}`;
}

function fieldHtml(label: string, control: Html): Html {
  return html`<label class="field"><span class="field-label">${label}</span>${control}</label>`;
}

const textareaHtml = (name: string, value: string, limit?: number) =>
  html`<textarea class="input" rows="3"${marksHtml({ name, maxlength: limit })}>${value}</textarea>`;

const inputHtml = (marks: Record<string, string | number | undefined>) =>
  html`<input class="input" autocomplete="off"${marksHtml(marks)}>`;

/**
 * Each field bears the name of the task's property, the same name that EXTRA_FIELDS lists. What is
 * left after the three checks is the priority, so a new name in that list needs a branch of its
 * own here.
 */
function extraFieldHtml(name: ExtraField, task: EffectiveTask): Html {
  const value = asText(task[name]);
  if (name === "due_date") return fieldHtml("Срок", inputHtml({ type: "date", name, value }));
  if (name === "due_time") return fieldHtml("Время", inputHtml({ type: "time", name, value }));
  if (name === "need_photo") {
    const marks = marksHtml({ name, checked: Boolean(task.need_photo) });
    return html`<label class="choice"><input class="check" type="checkbox"${marks}>Требовать фото</label>`;
  }
  const options = Object.entries(TASK_PRIORITIES).map(
    ([key, label]) => html`<option value="${key}"${key === value && html` selected`}>${label}</option>`,
  );
  return fieldHtml("Приоритет", html`<select class="input" name="${name}">${options}</select>`);
}

/**
 * The key marks both the fold and its form, so "edit" is found as [data-task-form=edit].
 */
function foldHtml(title: string, key: string, body: Html): Html {
  return html`<details class="offline-offer" data-key="${key}">
    <summary>${title}${icon("chevron-down")}</summary>
    <form class="form offline-form" data-task-form="${key}">${body}</form>
  </details>`;
}

/**
 * Filled from opened and not from latest, since commands are compared with that state: the person
 * has to see the very values that their edit is measured against.
 */
function editHtml(card: TaskCard, actionHtml: ActionHtml): Html {
  const { opened } = card;
  // One item to a line, without ticks. They are matched to the lines by text when the list is put
  // together again.
  const lines = (opened.checklist ?? []).map(({ text }) => text).join("\n");
  return foldHtml(
    "Изменить задачу",
    "edit",
    html`${fieldHtml("Название", inputHtml({ name: "title", maxlength: 200, value: asText(opened.title) }))}
      ${fieldHtml("Описание", textareaHtml("descr", asText(opened.descr), 4000))}
      ${extraFieldsOf(opened).map((name) => extraFieldHtml(name, opened))}
      ${fieldHtml("Состав чек-листа · выполненные пункты сохраняются", textareaHtml("checklist", lines))}
      ${actionHtml({ action: "edit", label: "Сохранить изменения · в очередь" })}`,
  );
}

function reassignHtml({ catalog, placeOf }: CardContext, actionHtml: ActionHtml): Html {
  // Somebody without a name is listed by id, so that no option is blank.
  const options = byName(asRecords(catalog?.targets), ({ name }) => asText(name)).map(
    ({ id, name, city }) =>
      html`<option value="${asText(id)}">${asText(name) || asText(id)} · ${placeOf(city)}</option>`,
  );
  // The empty first option keeps the first person in the list from being chosen unasked.
  const select = html`<select class="input" name="assignee"><option value="">Выберите сохранённого сотрудника</option>${options}</select>`;
  // Without a saved catalog there is nobody to choose, so the note takes the place of both the
  // list and the button.
  const body = catalog
    ? html`${fieldHtml("Новый исполнитель", select)}${actionHtml({ action: "reassign", label: "Переназначить · в очередь" })}`
    : html`<p class="note">Сначала сохраните каталог исполнителей</p>`;
  return foldHtml("Переназначить", "reassign", body);
}

/**
 * Gives false for an action that is not shown, so it can stand in a template as it is.
 */
type ActionHtml = (button: Pick<Button, "label" | "kind"> & { action: TaskAction }) => Html | false;

function bodyHtml(card: TaskCard, context: CardContext): Html {
  const { latest } = card;
  const { isBusy, isWritable } = context;
  // Showing asks less than permits does: a button whose action already waits stays in its place,
  // disabled, and does not vanish.
  const isShown = (action: string) => isWritable && isOffered(card, action);
  const actionHtml: ActionHtml = ({ action, label, kind }) =>
    isShown(action) &&
    buttonHtml({ label, kind, marks: { "data-task-act": action, disabled: isBusy || !permits(card, action) } });
  // The comment goes along with the buttons of this form, so its field is drawn when at least one
  // of them is. Upload alone does not bring it up.
  const isWorkable = ["comment", ...BUTTONS.map(({ action }) => action)].some(isShown);
  const photos = asList(latest.pendingPhotoIds).length;
  const files = html`<input class="input" type="file" name="files" multiple${marksHtml({ disabled: isBusy || !permits(card, "upload") })}>`;
  return html`<div class="offline-form stack">
    ${asText(latest.descr) && html`<p>${typed(asText(latest.descr))}</p>`}
    ${asText(latest.last_comment) && html`<p class="note">${typed(asText(latest.last_comment))}</p>`}
    ${photos > 0 && html`<p class="note">Фото в очереди: ${photos}</p>`}
    ${checksHtml(card, context)}
    <form class="form" data-task-form="work">
      ${isWorkable && fieldHtml("Комментарий", textareaHtml("comment", "", 1000))}
      ${isShown("upload") && fieldHtml("Файлы или фото", files)}
      <div class="toolbar">${BUTTONS.map(actionHtml)}${actionHtml({ action: "comment", label: "Сохранить комментарий" })}</div>
    </form>
    ${isShown("reassign") && reassignHtml(context, actionHtml)}
    ${isShown("edit") && editHtml(card, actionHtml)}
  </div>`;
}

export function taskCardHtml(card: TaskCard, context: CardContext): Html {
  const { latest, isOpen } = card;
  const { name, full_name } = asRecord(latest.assignee);
  // Missing parts are filtered out before joining, so a task without an assignee shows its city
  // with no stray dot.
  const place = [asText(name) || asText(full_name), asText(latest.city_title) || context.placeOf(latest.city)];
  // A code that TASK_STATUSES does not know gives undefined here and is shown as it came.
  const status = Object.entries(TASK_STATUSES).find(([code]) => code === latest.status)?.[1];
  const waits = asText(latest.localStatus) || "ожидает подтверждения сервера";
  return html`<details class="offline-offer" data-record data-key="${latest.id}" data-saved-task="${latest.id}">
    <summary>
      <span class="offline-summary"><b>${latest.title ? typed(asText(latest.title)) : "Задача"}</b>
        <span class="caption">${typed(place.filter(Boolean).join(" · "))}</span>
        ${latest.localPending && chipHtml(html`<span>Изменение в очереди</span> · <span>${waits}</span>`, "local", "cloud-upload")}
      </span>
      <span class="sr-only">Статус сервера: </span>${status ? chipHtml(status.label, status.tone) : chipHtml(asText(latest.status))}
      ${icon("chevron-down")}
    </summary>
    ${isOpen && bodyHtml(card, context)}
  </details>`;
}
