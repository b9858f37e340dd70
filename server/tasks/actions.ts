/*
 * Carries out what people do with a task, from taking it to handing in, returning, reminding and
 * editing. `act` reads the action, answers a repeat at once, demands the right and then hands over
 * to the action's own function. These functions check their input first and change the task inside
 * the callback given to `record` or `recordTick`, so a refusal leaves it as it was. Notices go out
 * after the change.
 */
import type { TaskReply } from "../../contracts/tasks";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { HOUR_MS } from "../../lib/durations";
import { asRecord, isCount } from "../../lib/parse";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readChoice, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import { demandTarget } from "./crew";
import { readGiven } from "./fields";
import { bind, ownUploads } from "./files";
import { tellAssignee, tellAuthor } from "./notices";
import { type Action, demandAction, type FoundTask, isAssignee } from "./powers";
import type { Task } from "./records";
import { record, recordTick, taskTrail } from "./trail";
import { taskRow } from "./views";

const REMINDER_PAUSE_MS = HOUR_MS;

type Apply = (call: Call, task: Task, comment: string) => void;

function handIn(call: Call, task: Task, comment: string): void {
  const files = ownUploads(call, task);
  // Checked before `record`, so a hand-in without its photo changes nothing. The photo has to be
  // among the files sent with this call.
  if (task.need_photo && !files.some(({ type }) => type.startsWith("image/")))
    throw new Refusal(422, "Приложи хотя бы одно фото");
  record(call, task, "submit", comment, () => {
    bind(task, files);
    task.submittedAt = call.world.now();
    // Nobody asked for it, so nobody has to accept it.
    if (task.autoKey) task.doneAt = task.submittedAt;
    task.status = task.autoKey ? "done" : "review";
  });
  tellAuthor(call, task);
}

/** The new person starts it anew. */
function reassign(call: Call, task: Task): void {
  const { city, employeeId } = demandTarget(call, call.input.assignee_employee_id);
  // A client that names no expected city is not checked. One that does is refused if the person
  // has moved since the list was shown.
  if ((call.input.expectedDestinationCity ?? city.code) !== city.code)
    throw new Refusal(409, "Исполнитель уже в другом городе. Выбери его заново", { code: "DESTINATION_CHANGED" });
  // Choosing the same person again leaves no record, sends no notice and keeps the progress made.
  if (employeeId === task.employeeId) return;
  // The old city has to be remembered here, because the assignment below overwrites `task.city`.
  const { city: left } = task;
  record(call, task, "reassign", "", () =>
    Object.assign(task, { city, employeeId, status: "new", takenAt: undefined, submittedAt: undefined }),
  );
  // The task also vanishes from the city it left, so that city's cursor is raised for its screens
  // to notice.
  if (left !== city) raiseCursor(call.world, left);
  tellAssignee(call, task, "task_assigned");
}

function tick(call: Call, task: Task): void {
  const { index, done, text } = call.input;
  // `isCount` keeps a value that is no proper index from reaching the list, and an index past its
  // end gives undefined. Both end in the refusal below.
  const item = isCount(index) && task.checklist[index];
  // One that comes directly names its item, for the list may have changed.
  if (!item || (text ?? item.text) !== item.text) throw new Refusal(422, "Такого пункта в чек-листе нет");
  recordTick(call, task, () => {
    // Only a true `done` sets the tick; a missing value or the text "true" takes it off.
    item.done = done === true ? 1 : 0;
  });
}

/**
 * `edit` has a function of its own and `nudge` needs an answer about throttling, so neither is in
 * the table. The type demands an entry for any other action.
 */
const APPLY: Record<Exclude<Action, "edit" | "nudge">, Apply> = {
  take: (call, task) =>
    record(call, task, "take", "", () => Object.assign(task, { status: "in_progress", takenAt: call.world.now() })),
  submit: handIn,
  done: (call, task, comment) =>
    record(call, task, "done", comment, () => Object.assign(task, { status: "done", doneAt: call.world.now() })),
  return(call, task, comment) {
    if (!comment) throw new Refusal(422, "Комментарий обязателен — напиши, что переделать");
    record(call, task, "return", comment, () => {
      task.status = "in_progress";
    });
    tellAssignee(call, task, "task_returned");
  },
  cancel: (call, task, comment) =>
    record(call, task, "cancel", comment, () => {
      task.status = "cancelled";
    }),
  reassign,
  comment(call, task, comment) {
    if (!comment) throw new Refusal(422, "Введите комментарий");
    record(call, task, "comment", comment);
  },
  check: tick,
  attach(call, task) {
    const files = ownUploads(call, task);
    // Without files there is nothing to tell, so no empty entry is written.
    if (files.length) record(call, task, "attach", "", () => bind(task, files));
  },
};

/** False when the last reminder is too fresh. */
function remind(call: Call, task: Task): boolean {
  const now = call.world.now();
  // A task without a reminder counts from 0, so its first one passes. After one at 12:00, a press
  // at 12:59 is throttled and one at 13:00 goes through.
  if (now - (task.remindedAt ?? 0) < REMINDER_PAUSE_MS) return false;
  record(call, task, "nudge", "", () => {
    task.remindedAt = now;
  });
  tellAssignee(call, task, "task_reminder");
  return true;
}

/**
 * Built from the table, so an action added there is accepted by `act` too. "edit" is not among
 * them and is refused as a choice.
 */
const ACTIONS = ["nudge", ...Object.keys(APPLY)] as ("nudge" | keyof typeof APPLY)[];

/** A second press, or a second device: what was asked for is so already. */
function isRepeated({ account }: Call, task: Task, action: Action): boolean {
  // For anybody but the assignee a second press is no repeat and goes on to the check of rights.
  if (!isAssignee(account, task)) return false;
  if (action === "take") return ["in_progress", "review", "done"].includes(task.status);
  return action === "submit" && ["review", "done"].includes(task.status);
}

export function act(call: Call, { task }: FoundTask): TaskReply {
  const action = readChoice(call.input.action, "Действие", ACTIONS);
  const comment = readText(call.input.comment, "Комментарий", 1000).trim();
  // Must stay ahead of `demandAction`: the task has already moved on, and the repeat should get
  // its present row instead of being judged as a new action.
  if (isRepeated(call, task, action)) return { ok: true, task: taskRow(call, task) };
  demandAction(call, task, action);
  // `remind` runs only for a nudge, and it both sends the reminder and tells whether it was too
  // early.
  const throttled = action === "nudge" && !remind(call, task);
  if (action !== "nudge") APPLY[action](call, task, comment);
  return { ok: true, task: taskRow(call, task), ...(action === "nudge" && { throttled }) };
}

/** An edit that comes directly names in `before` what it replaces. */
export function demandSameFields(call: Call, { task }: FoundTask): void {
  const row = asRecord(taskRow(call, task));
  // Empty values count as the same, so a client's "" matches a null or a missing field in the row.
  const isMoved = ([name, value]: [string, unknown]) => !isCanonicallyEqual(value || null, row[name] || null);
  if (!Object.entries(asRecord(call.input.before)).some(isMoved)) return;
  // The form shows what has moved, beside its fields.
  const { moved: _, ...change } = taskTrail.lastChange(call, task.id);
  throw conflict("Запись изменена на сервере. Сверь данные и повтори", change);
}

export function edit(call: Call, { task }: FoundTask): TaskReply {
  demandAction(call, task, "edit");
  const given = readGiven(call.input);
  const isSame = (name: keyof typeof given) => isCanonicallyEqual(given[name], task[name]);
  const changed = (Object.keys(given) as (keyof typeof given)[]).filter((name) => !isSame(name));
  // An edit that changes nothing leaves no record.
  if (changed.length) record(call, task, "edited", "", () => Object.assign(task, given));
  // Comes after `record`, so it takes the revision that the task has once the edit is written.
  if (changed.includes("checklist")) task.listRevision = task.revision;
  return { ok: true, task: taskRow(call, task) };
}
