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
