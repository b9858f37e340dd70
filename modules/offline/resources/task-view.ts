import type {
  EffectiveTask,
  OfflineTask,
  ResourceListKind,
  ResourceSnapshot,
} from "../../../contracts/offline-resources";
import type { ActionsSnapshot, OutboxEntry, ScopedConfirmation, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { withQuery } from "../../../lib/net/api";
import { serverNow } from "../../../lib/net/server-clock";
import { asRecord, asRecords, asText, isRecord } from "../../../lib/parse";
import { guard, host, isPresentActor, outbox } from "../operations/host";
import { isEmployee, taskCapMatches } from "./acting";
import { asList, isHash, isPositive } from "./forms";
import { resourcePath } from "./paths";
import { readsToActOn, savedReads } from "./rows";

/** The saved tasks as the person should see them: one saved list, with what they have queued folded in. */

const LOCAL_STATUSES: Record<string, string> = {
  take: "Взят в работу · ожидает отправки",
  submit: "Сдан · ожидает подтверждения",
  return: "Возврат в работу · ожидает подтверждения",
  cancel: "Отмена · ожидает подтверждения",
  done: "Принятие · ожидает подтверждения сервера",
  reassign: "Новый исполнитель · ожидает подтверждения",
};

export const EDITED_FIELDS = ["title", "descr", "due_date", "due_time", "priority", "need_photo"];

export const receiptOf = ({ receipt }: ScopedConfirmation) => asRecord(receipt.offlineReceipt);
export const sequenceOf = ({ meta, createdAt }: Pick<OutboxEntry, "meta" | "createdAt">) =>
  meta.taskSequence ?? createdAt;

export function isOfflineTask(value: unknown): value is OfflineTask {
  const { id, offlineProtocol, offlineBaseline, offlineActions } = asRecord(value);
  return isPositive(id) && offlineProtocol === 2 && isHash(offlineBaseline) && Array.isArray(offlineActions);
}

/** Lists are never merged: a task that the newer one lacks may be gone. `rows` come newest first. */
function selectTaskView(rows: ResourceSnapshot[]): ResourceSnapshot | undefined {
  const lists = rows.filter(({ value }) => Array.isArray(value.tasks));
  const at = (path: string) => lists.find((row) => row.path === path);
  if (isEmployee()) return at("/api/my/tasks");
  const city = host().getState().summaryCity;
  const ofAll = at("/api/tasks");
  const ofCity = city && city !== "all" ? at(withQuery("/api/tasks", { city })) : undefined;
  return ofCity && ofCity.savedAt >= (ofAll?.savedAt ?? 0) ? ofCity : (ofAll ?? lists[0]);
}

export async function getSavedRead(kind: ResourceListKind, address: string) {
  const path = kind === "tasks" && resourcePath(kind, address);
  const rows = path ? await savedReads("tasks") : [];
  const row = rows.find((each) => each.path === path);
  if (!row || !Array.isArray(row.value.tasks) || !taskCapMatches(row.value.offlineTask)) return null;
  return { ...row, selectedForOfflineUI: selectTaskView(rows) === row };
}

/**
 * A fresh list may already show what the first command of a chain produced, while the rest still wait with the
 * baseline from before it. Until they have gone, that older baseline stays the task's.
 */
export function effectiveTask<Task extends OfflineTask>(task: Task, { pending, confirmed }: ActionsSnapshot): Task {
  const _serverBaseline = task._serverBaseline ?? task.offlineBaseline;
  const awaited = pending
    .filter(({ status, meta }) => status === "pending" && meta.taskId === task.id)
    .map(({ body }) => body.expectedBaseline);
  const [accepted] = confirmed
    .filter((row) => row.kind === "task-command" && awaited.includes(row.body.expectedBaseline))
    .filter((row) => receiptOf(row).taskId === task.id && receiptOf(row).afterBaseline === _serverBaseline)
    .sort((a, b) => b.savedAt - a.savedAt);
  const offlineBaseline = accepted ? asText(accepted.body.expectedBaseline) : task.offlineBaseline;
  return { ...task, _serverBaseline, offlineBaseline };
}

function withUnusedFiles(task: EffectiveTask, { pending, confirmed }: ActionsSnapshot): EffectiveTask {
  const rows = [
    ...confirmed.map((row) => ({ kind: row.kind, body: row.body, after: receiptOf(row).afterBaseline })),
    ...pending.map(({ meta, body }) => ({ kind: meta.kind, body, after: null })),
  ];
  const used = rows.flatMap(({ kind, body }) => (kind === "task-command" ? asList(body.photo_ids) : []));
  const pendingPhotoIds = rows
    .filter(({ kind, body }) => kind === "task-file" && body.taskId === task.id)
    .filter(({ body, after }) => body.expectedBaseline === task.offlineBaseline || after === task._serverBaseline)
    .map(({ body }) => `local-${body.clientKey}`)
    .filter((alias) => !used.includes(alias));
  return pendingPhotoIds.length ? { ...task, pendingPhotoIds } : task;
}

function withCommand(task: EffectiveTask, { body }: OutboxEntry): EffectiveTask {
  const action = asText(body.action);
  const next: EffectiveTask = { ...task, localPending: true, pendingActions: [...(task.pendingActions ?? []), action] };
  const status = LOCAL_STATUSES[action];
  if (status) next.localStatus = status;
  // The server's list is for the present status: whoever takes a task on can hand it in.
  if (action === "take") next.offlineActions = [...new Set([...(task.offlineActions ?? []), "submit"])];
  if (action === "check" && task.checklist) {
    const ticked = { done: body.done === true, localPending: true };
    next.checklist = task.checklist.map((item, index) => (index === body.index ? { ...item, ...ticked } : item));
  }
  if (action === "edit" && body.offlineProtocol === 2) {
    for (const field of EDITED_FIELDS) if (field in body) next[field] = body[field];
  }
  return next;
}

export async function listTasks(): Promise<EffectiveTask[]> {
  const holds = guard();
  const view = selectTaskView(await readsToActOn("tasks"));
  const queue = await outbox().actionsSnapshot();
  if (!view || !holds()) return [];
  const commands = queue.pending
    .filter(({ meta }) => meta.kind === "task-command")
    .sort((a, b) => sequenceOf(a) - sequenceOf(b));
  const tasks = new Map<number, EffectiveTask>();
  for (const saved of asList(view.value.tasks).filter(isOfflineTask)) {
    if (tasks.has(saved.id)) continue;
    const task = effectiveTask({ ...saved, _resourceExpiresAt: view.expiresAt }, queue);
    const own = commands.filter(
      ({ meta, body }) => meta.taskId === task.id && body.expectedBaseline === task.offlineBaseline,
    );
    tasks.set(task.id, own.reduce(withCommand, withUnusedFiles(task, queue)));
  }
  return [...tasks.values()];
}

export async function taskCatalog(): Promise<Reply | undefined> {
  const saved = await globalThis.TarkelOfflineReads?.getSaved("/api/tasks/assignees");
  return isRecord(saved) ? saved : undefined;
}

export function cityOfAssignee(catalog: Reply | undefined, id: unknown): string | undefined {
  const target = asRecords(catalog?.targets).find((each) => asText(each.id) === asText(id));
  return target && isPresentActor(catalog?.offlineActor) ? asText(target.city) : undefined;
}

/** Whether the saved catalog still allows a new task with files, for these people in these cities. */
export async function catalogMatches(body: WriteBody): Promise<boolean> {
  const catalog = await taskCatalog();
  const cities = asList(body.assignee_employee_ids).map((id) => cityOfAssignee(catalog, id));
  return (
    catalog?.offlineCreateFilesProtocol === 3 &&
    isPresentActor(catalog.offlineActor) &&
    Number(catalog.offlineExpiresAt) >= serverNow() &&
    !cities.includes(undefined) &&
    isCanonicallyEqual([...new Set(cities)].sort(), body.expectedCities)
  );
}
