import type { WriteBody } from "../../../contracts/outbox";
import type { TaskAssigneeTarget, TaskCreateBody, TaskPriority } from "../../../contracts/tasks";
import { asRecords, asText, asTexts, isRecord } from "../../../lib/parse";
import { FieldProblem } from "../../../lib/screen/form-fields";
import { CHECKLIST_LIMIT, isSameId, PRIORITIES, todayIso } from "../core/rules";

/** What the forms for a new task keep on the device, and what they send. */

export const MOST_ASSIGNEES = 30;

/** All are texts, as the device's drafts hold nothing else. */
export interface TaskDraft {
  [field: string]: string;
  title: string;
  descr: string;
  due_date: string;
  due_time: string;
  priority: TaskPriority;
  /** "1" or "0". */
  need_photo: string;
  /** JSON: `{ id, city }` of each, in the order in which they were picked. */
  assignees: string;
  /** JSON: the items' texts. */
  checklist: string;
}

interface PickedAssignee {
  id: string;
  city: string;
}

function parseList(text: unknown, ifAbsent = "[]"): unknown[] | undefined {
  try {
    const list: unknown = JSON.parse(asText(text) || ifAbsent);
    return Array.isArray(list) ? list : undefined;
  } catch {
    return undefined;
  }
}

export const priorityOf = (value: unknown): TaskPriority => PRIORITIES.find((known) => known === value) ?? "normal";

/** Throws when the draft is damaged. */
export function parseDraft(draft: Readonly<Record<string, unknown>>) {
  const [assignees, checklist] = [parseList(draft.assignees), parseList(draft.checklist)];
  if (!assignees || !checklist) throw new Error("Черновик повреждён. Текущие поля сохранены");
  const due = asText(draft.due_date);
  return {
    title: asText(draft.title),
    descr: asText(draft.descr),
    // One that has passed meanwhile is asked for anew: the task would be overdue as soon as it is given.
    due_date: due < todayIso() ? "" : due,
    due_time: asText(draft.due_time),
    priority: priorityOf(draft.priority),
    need_photo: draft.need_photo === "1",
    assignees: asRecords(assignees).map(({ id, city }): PickedAssignee => ({ id: asText(id), city: asText(city) })),
    checklist: checklist.map(asText),
  };
}

/** Throws the first problem, with the name of its field. */
export function taskCreateBody(
  draft: TaskDraft,
  catalogue: readonly TaskAssigneeTarget[],
): Omit<TaskCreateBody, "clientKey"> {
  const title = draft.title.trim();
  if (!title) throw new FieldProblem("Напишите, что сделать", "title");
  if (!draft.due_date) throw new FieldProblem("Укажите срок", "due_date");

  const picked = parseList(draft.assignees, "") ?? [];
  const isKnown = (each: unknown) =>
    isRecord(each) && catalogue.some(({ id, city }) => isSameId(id, each.id) && city === each.city);
  if (!picked.length || picked.length > MOST_ASSIGNEES || !picked.every(isKnown))
    throw new FieldProblem("Проверьте исполнителей и их города в текущем каталоге", "assignees");

  const checklist = parseList(draft.checklist);
  if (!checklist || checklist.length > CHECKLIST_LIMIT)
    throw new FieldProblem(`Максимум ${CHECKLIST_LIMIT} пунктов чек-листа`, "checklist");

  const people = asRecords(picked);
  return {
    title,
    descr: draft.descr.trim(),
    due_date: draft.due_date,
    due_time: draft.due_time,
    priority: draft.priority,
    need_photo: draft.need_photo === "1",
    assignee_employee_ids: people.map(({ id }) => asText(id)),
    expectedCities: [...new Set(people.map(({ city }) => asText(city)))].sort(),
    attachment_ids: [],
    checklist: checklist.map((text) => asText(text).trim()).filter(Boolean),
  };
}

/** What the form held from which that body was made. */
export function sentTask(body: WriteBody) {
  const { title, descr, due_date, due_time, need_photo, checklist, files, assignee_employee_ids: ids } = body;
  const [people, cities] = [asTexts(ids), asTexts(body.expectedCities)];
  return {
    draft: {
      title: asText(title),
      descr: asText(descr),
      due_date: asText(due_date),
      due_time: asText(due_time),
      priority: priorityOf(body.priority),
      need_photo: need_photo ? "1" : "0",
      assignees: "[]",
      checklist: JSON.stringify(asTexts(checklist)),
    } satisfies TaskDraft,
    people: ({ id, city }: TaskAssigneeTarget) => people.includes(String(id)) && cities.includes(city),
    files: asRecords(files).flatMap(({ file, name }) =>
      file instanceof Blob ? [new File([file], asText(name), { type: file.type })] : [],
    ),
  };
}
