/*
 * Declares the HTTP routes for tasks and joins in those of rules and templates. A route names who
 * may call it, how its subject is found, and what then replies or applies; write routes also
 * describe how a queued offline command is matched to its task. The finders settle access before
 * any handler runs, so the handlers work on a task that the caller may see. Uploading is separate
 * from attaching: a file waits unbound until a later action claims it.
 */
import type {
  OwnTasksReply,
  TaskAssigneesReply,
  TaskEventsReply,
  TaskListReply,
  TaskUploadReply,
} from "../../contracts/tasks";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { fileResponse } from "../ground/files";
import { Refusal } from "../ground/http";
import { leaseOf, taskLeaseOf } from "../ground/offline/leases";
import type { Entity, Operation } from "../ground/offline/operation";
import { newTasksReceipt, replyAsReceipt, taskFileReceipt, taskReceipt } from "../ground/offline/receipts";
import { removeWhere } from "../ground/records";
import { type Found, isManagement, isSignedIn, noCity, ownCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { timestamp } from "../ground/world";
import { cabinetRead } from "../portal/photographer";
import { act, demandSameFields, edit } from "./actions";
import { create, readNewFiles } from "./creation";
import { crewFor, targetRow } from "./crew";
import { keepUnbound, readTaskFile } from "./files";
import { type FoundTask, managedTask, namedTask, taskById } from "./powers";
import { type Task, tasksOf, tasksOfEmployee } from "./records";
import { recurringTasks, ruleRoutes } from "./rules";
import { templateRoutes } from "./templates";
import { taskTrail } from "./trail";
import { baselineOf, countsOf, leasesOf, listed, outlivesEdits, taskRow } from "./views";

/**
 * Caps the rows alone; the counts in the same reply cover all matching tasks.
 */
const MOST_LISTED = 500;
const MOST_OWN = 300;

/**
 * How a queued command recognises its task and the state it was based on. The offline entries for
 * editing, deleting and acting build on it.
 */
const entity: Entity<FoundTask> = {
  entityKey: ({ task }) => String(task.id),
  baseline: ({ task }) => baselineOf(task),
  conflictCode: "TASK_CONFLICT",
  city: ({ task }) => task.city.code,
};
/** Only a queued file says which task it is for. */
const fileEntity: Entity<Partial<FoundTask> & Found> = {
  entityKey: ({ task }) => String(task?.id),
  baseline: ({ task }) => task && baselineOf(task),
  // Without a task there is no edit to outlive, so the answer is false.
  outlives: ({ task }, isKnown) => Boolean(task && outlivesEdits(task, "upload", isKnown)),
  conflictCode: entity.conflictCode,
  city: ({ task }) => task?.city.code ?? "",
};
/**
 * Shared by the edit route and the action route, so both answer to the same operation name.
 */
const command: Operation<FoundTask> = {
  ...entity,
  name: "task.command",
  protocol: 2,
  receipt: taskReceipt,
  // Decided by the action that was sent, since actions differ in whether an edit made meanwhile
  // gets in their way.
  outlives: ({ task }, isKnown, { input }) => outlivesEdits(task, input.action, isKnown),
};
/**
 * A task that is yet to be made has no id or revision to compare, so any non-empty key fits and
 * there is no baseline. The conflict code is the one that create and demandTarget refuse with.
 */
const creation = { entityKey: () => /./, baseline: null, conflictCode: "DESTINATION_CHANGED" };

function managedTasks(call: Call): Task[] {
  const { world, account, input } = call;
  // A named city narrows the list to that one; otherwise all cities visible to the account count.
  const cities = input.city ? [ownCity(call, input.city)] : visibleCities(world, account);
  // An empty query filters nothing, as every text includes the empty one. Title and description
  // are searched as one lowercased text.
  const query = asText(input.q).trim().toLowerCase();
  return tasksOf(world).filter(
    (task) =>
      cities.includes(task.city) &&
      (!input.status || task.status === input.status) &&
      (!input.assignee || task.employeeId === input.assignee) &&
      `${task.title} ${task.descr}`.toLowerCase().includes(query),
  );
}

export const routes = [
  read("GET /api/tasks", {
    who: isManagement,
    find: noCity,
    // The filtered list is kept whole for countsOf and is cut down just for the rows.
    reply(call): TaskListReply {
      const tasks = managedTasks(call);
      return {
        ok: true,
        tasks: listed(tasks, MOST_LISTED).map((task) => taskRow(call, task)),
        counts: countsOf(tasks),
        offlineTask: taskLeaseOf(call),
        ...leasesOf(call),
      };
    },
  }),
  read("GET /api/my/tasks", {
    ...cabinetRead,
    reply(call, { employee, isPreview }): OwnTasksReply {
      // Looked up by the employee's card, so tasks follow a person who has moved to another city.
      const own = tasksOfEmployee(call.world, employee.id);
      return {
        ok: true,
        tasks: listed(own, MOST_OWN).map((task) => taskRow(call, task, isPreview)),
        offlineTask: taskLeaseOf(call),
        ...leasesOf(call),
      };
    },
  }),
  read("GET /api/tasks/assignees", {
    who: isManagement,
    find: noCity,
    reply(call): TaskAssigneesReply {
      const { actor, expiresAt } = leaseOf(call, "personal");
      return {
        ok: true,
        targets: crewFor(call).map(targetRow),
        offlineCreateProtocol: 1,
        offlineCreateFilesProtocol: 3,
        offlineActor: actor,
        offlineExpiresAt: expiresAt,
      };
    },
  }),
  write("POST /api/tasks", {
    who: isManagement,
    find: noCity,
    prepare: readNewFiles,
    apply: create,
    offline: [
      { ...creation, name: "task.create-files", receipt: newTasksReceipt },
      { ...creation, name: "task.create", protocol: 1, receipt: replyAsReceipt },
    ],
  }),
  write("PATCH /api/tasks/:id", {
    who: isManagement,
    find: namedTask,
    guard: demandSameFields,
    apply: edit,
    offline: [command, { ...entity, name: "task.edit-full", receipt: taskReceipt }],
  }),
  write("DELETE /api/tasks/:id", {
    who: isManagement,
    find: managedTask,
    // managedTask asks for no status, so a closed task can be deleted too. The trail gets the task
    // object itself, which is still at hand after its removal from the list.
    apply(call, { task }) {
      removeWhere(tasksOf(call.world), (known) => known === task);
      taskTrail.removed(call, task, { action: "task.delete" });
      return { ok: true };
    },
    offline: { ...entity, name: "task.delete" },
  }),
  write("POST /api/tasks/:id/action", {
    who: isSignedIn,
    find: namedTask,
    apply: act,
    offline: [
      command,
      { ...entity, name: "task.reassign-city", receipt: taskReceipt },
      { ...entity, name: "task.nudge", outlives: command.outlives },
    ],
  }),
  read("GET /api/tasks/:id/events", {
    who: isSignedIn,
    find: namedTask,
    reply: (_call, { task }): TaskEventsReply => ({
      ok: true,
      events: task.events.map(({ kind, actorName, comment, at }) => ({
        kind,
        actor_name: actorName,
        comment,
        created_at: timestamp(at),
      })),
    }),
  }),
  read("GET /api/tasks/:id/files/:fileId", {
    who: isSignedIn,
    find: namedTask,
    reply({ input }, { task }) {
      // Searched among this task's files alone: the id of a file on another task gives a 404.
      // Images are served for display, other types as downloads.
      const file = task.files.find(({ id }) => id === asText(input.fileId));
      if (!file) throw new Refusal(404, "Файл не найден");
      return fileResponse(file, { download: !file.type.startsWith("image/") });
    },
  }),
  write("POST /api/tasks/photo", {
    who: isSignedIn,
    // The task is optional. When one is named, taskById checks it and refuses with 404 if the
    // caller has no part in it.
    find: (call): Partial<FoundTask> & Found =>
      call.input.taskId ? taskById(call, call.input.taskId) : { city: null },
    prepare: ({ input }) => readTaskFile(input.name, input.data),
    // The file is not put on the task here, even if one was named; the reply's id is what a later
    // action refers to.
    apply: (call, _found, upload): TaskUploadReply => ({ ok: true, id: keepUnbound(call, upload).id }),
    offline: { ...fileEntity, name: "task.upload", protocol: 2, receipt: taskFileReceipt },
  }),
  ...ruleRoutes,
  ...templateRoutes,
];

export const dueWork = [recurringTasks];
