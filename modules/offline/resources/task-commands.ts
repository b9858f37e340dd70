/*
 * Turns a person's actions on tasks into entries of the outbox: commands, file uploads and new
 * tasks with attachments, besides keeping the files of a draft. Commands and uploads first work
 * out the task as it stands with the writes already waiting, then stamp the body with the actor,
 * the city and the baseline that the server's receipt is later compared with. Each of these paths
 * takes a guard at its start and tests it before `enqueue`, since hashing and database reads give
 * the account time to change.
 */
import type { OfflineTask, QueuedWrite, TaskAction } from "../../../contracts/offline-resources";
import type { WriteBody } from "../../../contracts/outbox";
import { CLIENT_KEY } from "../../../lib/domain/offline-catalogue";
import { newClientKey } from "../../../lib/net/client-key";
import { asText, isCount } from "../../../lib/parse";
import { actor, canWrite, demand, guard, outbox, personalScope, principal } from "../operations/host";
import { LEASE_MS, lifetimeUntil } from "../operations/leases";
import { copyWithFiles } from "../outbox/bodies";
import { employeeId, enqueue, waitingUpload } from "./acting";
import { fileHash, must } from "./forms";
import { areWithinNewTaskLimits, TASK_FILE_LIMIT } from "./queueable";
import { draftFilesId, liveRow, mutate, type ScopedRow } from "./rows";
import { catalogMatches, cityOfAssignee, effectiveTask, taskCatalog } from "./task-view";

const TOO_MANY_FILES = "Максимум 10 вложений общим размером 8 МБ";
/**
 * Lengths as `text.length` counts them, in UTF-16 units, so many emoji count as two.
 */
const TEXT_LIMITS = { comment: 1000, descr: 4000, title: 200 };

/** The same file, chosen again for the same state of a task, is the same write. */
const uploadKeys = new WeakMap<Blob, Map<string, string>>();

/**
 * Keys hang on the Blob object and on the scope, task and baseline. A new baseline gives a new
 * key, and so does another Blob with equal bytes; `uploadTask` catches the latter by its hash
 * while the first still waits.
 */
function uploadKeyOf(file: Blob, task: OfflineTask): string {
  const keys = uploadKeys.get(file) ?? new Map<string, string>();
  const state = [personalScope(), task.id, task.offlineBaseline].join("|");
  const key = keys.get(state) ?? `task-file:${newClientKey()}`;
  uploadKeys.set(file, keys.set(state, key));
  return key;
}

function stampOf(task: OfflineTask, clientKey: string) {
  return {
    offlineProtocol: 2,
    clientKey,
    expectedActorId: principal(),
    expectedEmployeeId: employeeId(),
    expectedCity: task.city,
    expectedBaseline: task.offlineBaseline,
  };
}

async function attachmentOf(file: Blob) {
  // A plain Blob has no name, and a File may have an empty one.
  const name = (file instanceof File && file.name) || "вложение";
  return { file, name, mime: file.type || "application/octet-stream", bytes: file.size, sha256: await fileHash(file) };
}

function demandSoundFields(action: TaskAction, fields: WriteBody): void {
  // An absent field passes and a value that is not a string fails. A description of 4000 units
  // passes, one of 4001 fails, and a title of spaces fails at any length.
  const areWithinLimits = Object.entries(TEXT_LIMITS).every(([name, limit]) => {
    const text = fields[name];
    return (
      text === undefined || (typeof text === "string" && text.length <= limit && (name !== "title" || text.trim()))
    );
  });
  must(
    areWithinLimits,
    "Текст превышает лимит задачи: комментарий 1000, описание 4000, название 200 знаков. Ввод сохранён в форме",
  );
  must(action !== "comment" || asText(fields.comment).trim(), "Введите комментарий");
  must(action !== "check" || (isCount(fields.index) && typeof fields.done === "boolean"), "Некорректный пункт задачи");
}

/** What turns a command into a full edit, or into a move to somebody who may be in another city. */
async function extensionOf(task: OfflineTask, action: TaskAction, fields: WriteBody): Promise<WriteBody> {
  // Without this mark the command keeps protocol 2 from its stamp.
  if (task.offlineTaskExtensions !== 3) return {};
  const extended = { offlineProtocol: 3, expectedActor: actor() };
  if (action === "edit" && "checklist" in fields) return { ...extended, offlineOperation: "task.edit-full" };
  if (action !== "reassign") return {};
  // The receiving city comes from the saved catalogue, so a reassignment is refused while the
  // assignee cannot be found there.
  const expectedDestinationCity = cityOfAssignee(await taskCatalog(), fields.assignee_employee_id);
  must(expectedDestinationCity !== undefined, "Сначала сохраните текущий каталог исполнителей");
  return { ...extended, offlineOperation: "task.reassign-city", expectedDestinationCity };
}

export async function commandTask(shown: OfflineTask, action: TaskAction, given: object = {}): Promise<QueuedWrite> {
  const holds = guard();
  const isOffered = shown.offlineProtocol === 2 && shown.offlineActions?.includes(action);
  must(canWrite() && isOffered, "Откройте доступную задачу с интернетом");
  const fields = copyWithFiles(given);
  demandSoundFields(action, fields);
  // The baseline must come from this task and not from `shown`, which may not reflect commands
  // still in the queue.
  const task = effectiveTask({ ...shown }, await outbox().actionsSnapshot());
  demand(holds);
  const stamp = stampOf(task, asText(fields.clientKey) || `task:${newClientKey()}`);
  // The order matters: the stamp overrides what the caller gave, and the extension overrides the
  // stamp, raising the protocol from 2 to 3.
  const body = { ...fields, action, ...stamp, ...(await extensionOf(task, action, fields)) };
  demand(holds);
  // For task 57 an edit goes to `/api/tasks/57`, any other action to `/api/tasks/57/action`.
  const path = `/api/tasks/${task.id}${action === "edit" ? "" : "/action"}`;
  return enqueue(path, body, { kind: "task-command", taskId: task.id, title: task.title });
}

export async function uploadTask(shown: OfflineTask, file: Blob): Promise<QueuedWrite> {
  const holds = guard();
  const isTaken = file.size > 0 && file.size <= TASK_FILE_LIMIT && shown.offlineActions?.includes("upload");
  must(isTaken, "Файл задачи недоступен или превышает 20 МБ");
  const task = effectiveTask({ ...shown }, await outbox().actionsSnapshot());
  const body = { ...stampOf(task, uploadKeyOf(file, task)), taskId: task.id, ...(await attachmentOf(file)) };
  const { taskId, expectedBaseline, name, sha256 } = body;
  // The same content under the same name for the same baseline is answered with the entry that
  // already waits, not queued twice.
  const waiting = await waitingUpload("task-file", { taskId, expectedBaseline, name, sha256 });
  demand(holds);
  if (waiting) return waiting;
  return enqueue("/api/tasks/photo", body, { kind: "task-file", taskId: task.id, title: task.title });
}

export async function createTaskWithFiles(payload: object, files: Blob[]): Promise<QueuedWrite> {
  const holds = guard();
  must(canWrite() && files.length > 0 && areWithinNewTaskLimits(files), TOO_MANY_FILES);
  must(
    files.every(({ size }) => size > 0),
    "Пустое вложение",
  );
  const expectedActor = actor();
  const body: WriteBody = {
    ...copyWithFiles(payload),
    offlineProtocol: 3,
    offlineOperation: "task.create-files",
    expectedActor,
    expectedActorId: expectedActor.uid ?? expectedActor.aid ?? "",
    files: await Promise.all(files.map(attachmentOf)),
  };
  // `holds` is called after the catalogue has been read, so it also covers the wait for the
  // hashes.
  must((await catalogMatches(body)) && holds(), "Каталог исполнителей или аккаунт изменились. Черновик сохранён");
  return enqueue("/api/tasks", body, { kind: "task-create-files", title: asText(body.title) });
}

/**
 * Without `given` it reads; with it, even an empty array, it replaces the saved files.
 */
export async function taskDraftFiles(key: string, given?: Blob[]): Promise<Blob[]> {
  must(CLIENT_KEY.test(key), "Не подтверждён черновик");
  if (!given) return (await liveRow<ScopedRow & { files: Blob[] }>(draftFilesId(key)))?.files ?? [];
  must(areWithinNewTaskLimits(given), TOO_MANY_FILES);
  // Copied before the wait, so that later changes to the caller's array do not reach the row or
  // the answer.
  const files = [...given];
  const row = { type: "task-draft-files", resourceScope: personalScope(), files };
  // The old row is ignored, and each save starts a new lease.
  await mutate(draftFilesId(key), () => ({ ...row, ...lifetimeUntil(Date.now() + LEASE_MS) }), guard());
  return files;
}
