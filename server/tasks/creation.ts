/*
 * Turns a manager's request into stored tasks, one for each chosen person. readNewFiles checks the
 * attachments first, since reading them is asynchronous; create takes the resulting uploads,
 * settles the people and cities, and then stores files and tasks. addTask is the common last step,
 * which recurring rules use too: it fills in the starting state, logs the creation and notifies
 * the assignee.
 */
import type { TaskCreateReply } from "../../contracts/tasks";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import type { Call } from "../ground/call";
import { readRecords } from "../ground/fields";
import { type StoredFile, storeFile, type Upload } from "../ground/files";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import type { Author, City } from "../ground/world";
import { demandTarget } from "./crew";
import { ASSIGNMENT, readFields } from "./fields";
import { readTaskFile } from "./files";
import { tellAssignee } from "./notices";
import { type Assignment, type Task, tasksOf } from "./records";
import { taskTrail } from "./trail";

/**
 * The refusal in create spells this number out, so the two change together.
 */
const MOST_ASSIGNEES = 30;
const MOST_FILES = 10;

interface NewTask extends Assignment, Pick<Task, "due_date" | "due_time" | "author" | "groupKey" | "ruleId"> {
  city: City;
  employeeId: string;
  files: StoredFile[];
}

/**
 * Two authors meet here: the outer one acts and is logged, the inner one is kept on the task. They
 * differ for a rule, where the system acts but the rule's maker stays the author.
 */
export function addTask(author: Author, { author: manager, ...given }: NewTask): Task {
  const { world } = author;
  const now = world.now();
  const task: Task = {
    ...given,
    id: Number(newId(world)),
    author: manager,
    status: "new",
    // Several tasks are made from one list, and each has ticks of its own.
    checklist: structuredClone(given.checklist),
    events: [{ kind: "created", actorName: manager.fullName, comment: "", at: now }],
    createdAt: now,
    changedAt: now,
    revision: 1,
    stepRevision: 1,
    listRevision: 1,
  };
  tasksOf(world).push(task);
  taskTrail.created(author, task, { action: "task.create" });
  tellAssignee(author, task, "task_assigned");
  return task;
}

export async function readNewFiles({ input }: Call): Promise<Upload[]> {
  const uploads: Upload[] = [];
  for (const { name, data } of readRecords(input.files, "Вложения", MOST_FILES)) {
    uploads.push(await readTaskFile(name, data));
  }
  return uploads;
}

export function create(call: Call, _network: unknown, uploads: Upload[]): TaskCreateReply {
  const { world, account, input } = call;
  const fields = readFields(input, [...ASSIGNMENT, "due_date", "due_time"]);
  // Takes a single id or a list. Equal ids collapse, so the same person picked twice gets one task
  // and no group key.
  const ids = [...new Set([input.assignee_employee_ids ?? []].flat())];
  if (!ids.length || ids.length > MOST_ASSIGNEES) throw new Refusal(422, "Выбери от 1 до 30 исполнителей");
  const targets = ids.map((id) => demandTarget(call, id));
  // Unique and sorted, so the order in which people were picked plays no part. Without
  // expectedCities the list is compared with itself and passes.
  const cities = [...new Set(targets.map(({ city }) => city.code))].sort();
  if (!isCanonicallyEqual(input.expectedCities ?? cities, cities))
    throw new Refusal(409, "Исполнители или их города изменились. Проверьте задачу", { code: "DESTINATION_CHANGED" });
  // Stored after the checks above, so their refusals leave nothing behind. All the new tasks share
  // this array; bind replaces a task's array and never pushes into it, or a later file would show
  // up in the sibling tasks.
  const files = uploads.map((upload) => storeFile(world, upload));
  const groupKey = targets.length > 1 ? newId(world) : undefined;
  const author = { id: account.id, fullName: account.fullName };
  const made = targets.map(({ city, employeeId }) =>
    addTask(call, { ...fields, city, employeeId, author, groupKey, files }),
  );
  return { ok: true, ids: made.map(({ id }) => id), group_key: groupKey ?? null };
}
