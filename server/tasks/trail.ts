// Every event of a task's timeline also stands in the audit log, and raises the live cursor there.
import type { TaskEventKind } from "../../contracts/tasks";
import { auditTrail } from "../ground/audit";
import { fileFacts } from "../ground/files";
import { isManagement } from "../ground/rights";
import { type Author, timestamp } from "../ground/world";
import { personOf } from "./holders";
import type { Task } from "./records";

/**
 * An event of these kinds leaves both revision counters alone, so a baseline digested from the id
 * and the revision still matches after it.
 */
const SAFE_TO_OVERWRITE: TaskEventKind[] = ["comment", "attach", "nudge"];

export const taskTrail = auditTrail<Task>({
  entity: "task",
  right: isManagement,
  // Comments and returns go in as counts, so an event that alters nothing else on the task still
  // alters what is described here.
  describe({ id, city, files, events, employeeId, ...task }) {
    const { title, descr, status, priority, due_date, due_time, need_photo, checklist, remindedAt } = task;
    const employeeName = personOf(city.world, employeeId)?.name;
    return {
      id,
      city,
      fields: {
        title,
        descr,
        status,
        priority,
        due_date,
        due_time,
        need_photo,
        checklist,
        employeeId,
        assignee: employeeName ?? "",
        city: city.code,
        files: files.map(fileFacts),
        // One that is returned while it is in work stays as it was otherwise.
        returns: events.filter(({ kind }) => kind === "return").length,
        comments: events.filter(({ kind }) => kind === "comment").length,
        remindedAt: remindedAt ? timestamp(remindedAt) : null,
      },
      target: { route: "tasks", employeeId, employeeName, recordLabel: title },
    };
  },
});

/**
 * Keeps `changedAt` strictly rising even when the clock stands still or goes back: with 1000
 * stored, a clock of 1000 gives 1001 and a clock of 1500 gives 1500. The result is also the
 * event's own time, so the two agree.
 */
function touch(task: Task, now: number): number {
  task.changedAt = Math.max(now, task.changedAt + 1);
  return task.changedAt;
}

export function record(author: Author, task: Task, kind: TaskEventKind, comment: string, change = () => {}): void {
  const { world, account } = author;
  const action = kind === "edited" ? "edit" : kind;
  taskTrail.changed(author, task, { action: `task.${action}`, reason: comment }, () => {
    // Goes first: if it throws, no event is added and no revision is raised.
    change();
    task.events.push({ kind, actorName: account.fullName, comment, at: touch(task, world.now()) });
    if (SAFE_TO_OVERWRITE.includes(kind)) return;
    task.revision += 1;
    // An edit raises `revision` alone. From 4 and 4, an edit gives revision 5 with step 4, and a
    // later step gives 6 and 6. `outlivesEdits` relies on that gap.
    if (kind !== "edited") task.stepRevision = task.revision;
  });
}

/** A tick is no event of the timeline. */
export function recordTick(author: Author, task: Task, change: () => void): void {
  // Counts only when the trail reports a change. `stepRevision` stays, as a tick is no step.
  if (taskTrail.changed(author, task, { action: "task.check" }, change)) task.revision += 1;
}
