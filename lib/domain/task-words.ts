import type { TaskPriority, TaskStatus } from "../../contracts/tasks";
import type { Tone } from "../screen/look/tone";

export const TASK_STATUSES: Readonly<Record<TaskStatus, { label: string; tone: Tone }>> = {
  new: { label: "Новая", tone: "muted" },
  in_progress: { label: "В работе", tone: "warn" },
  review: { label: "На проверке", tone: "info" },
  done: { label: "Выполнена", tone: "good" },
  cancelled: { label: "Отменена", tone: "muted" },
};

export const TASK_PRIORITIES: Readonly<Record<TaskPriority, string>> = {
  normal: "Обычный",
  important: "Важный",
  urgent: "Срочный",
};

/** Each of these waits once per task. The others may follow each other. */
export const SINGLE_TASK_ACTIONS: readonly string[] = [
  "take",
  "submit",
  "done",
  "return",
  "cancel",
  "reassign",
  "edit",
];

/** What each waiting change is, as a title of its own. */
export const TASK_ACTIONS: Readonly<Record<string, string | undefined>> = {
  take: "Взята в работу",
  submit: "Сдана на проверку",
  done: "Принята",
  return: "Возвращена",
  cancel: "Отменена",
  reassign: "Передана",
  edit: "Изменена",
  delete: "Удаление",
  nudge: "Напоминание",
  attach: "Прикреплены файлы",
  upload: "Файл",
  comment: "Комментарий",
  check: "Пункт чек-листа",
};
