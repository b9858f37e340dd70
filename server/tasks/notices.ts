import { notify } from "../ground/notifications";
import type { Right } from "../ground/rights";
import type { Author } from "../ground/world";
import type { Task } from "./records";

type Occasion = "task_assigned" | "task_returned" | "task_reminder" | "task_submitted";

function tell(author: Author, task: Task, kind: Occasion, audience: Right): void {
  const { id, title, due_date: date, city } = task;
  notify(author, {
    kind,
    values: { title, date, author: author.account.fullName, comment: task.events.at(-1)?.comment ?? "" },
    city,
    route: "tasks",
    entityId: `task:${id}`,
    audience,
  });
}

export function tellAssignee(author: Author, task: Task, kind: Exclude<Occasion, "task_submitted">): void {
  const { employeeId } = task;
  if (employeeId) tell(author, task, kind, (account) => account.employeeId === employeeId);
}

export function tellAuthor(author: Author, task: Task): void {
  tell(author, task, "task_submitted", ({ id }) => id === task.author.id);
}
