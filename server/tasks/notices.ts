/*
 * Tells a task's assignee or its author what has happened to it. Both notices share the values
 * built by about and differ in template, city and addressee.
 */
import { dottedDate } from "../../lib/domain/dates";
import { type Notice, notify } from "../ground/notifications";
import { isSignedIn } from "../ground/rights";
import type { Author } from "../ground/world";
import { accountWithoutCard } from "./holders";
import type { Task } from "./records";

type Occasion = "task_assigned" | "task_returned" | "task_reminder";

function about({ account }: Author, { id, title, due_date, events, author }: Task) {
  // A rule's task comes from whoever made the rule.
  const { fullName } = account.id ? account : author;
  // Taken from the newest event, so a caller has to append its event before it sends the notice.
  const reason = events.at(-1)?.comment ?? "";
  const values = { text: title, author: fullName, date: dottedDate(due_date), reason };
  return { kind: "task", values, route: "tasks", entityId: `task:${id}` } satisfies Partial<Notice>;
}

/** In whichever city the person is by now. */
export function tellAssignee(author: Author, task: Task, template: Occasion): void {
  const { employeeId } = task;
  if (!employeeId) return;
  // A holder without a card has an id like "account-12", which matches no employee; such a person
  // is addressed by account instead.
  const manager = accountWithoutCard(author.world, employeeId);
  notify(author, {
    ...about(author, task),
    template,
    city: null,
    audience: isSignedIn,
    to: manager ? { id: manager.id } : { employeeId },
  });
}

export function tellAuthor(author: Author, task: Task): void {
  const to = { id: task.author.id };
  notify(author, { ...about(author, task), template: "task_submitted", city: task.city, audience: isSignedIn, to });
}
