/*
 * Decides whether a write may be taken and gives it its place in line. authorityFor checks the
 * owner and then, by the kind of write, the saved catalogue, the saved document capabilities or
 * the saved task; its answer carries a function that can be asked again later. chain numbers the
 * commands and files of a task and ties them to the newest usable command of the same person, task
 * and baseline.
 */
import type { ChainRow, OutboxEntry, OutboxWrite, WriteAuthority } from "../../../contracts/outbox";
import { canWrite, demand, guard, isPresentActor, outbox, personalScope, principal } from "../operations/host";
import { idInPath } from "../outbox/bodies";
import { employeeId } from "./acting";
import { getDocumentCapabilities, isForCapability } from "./documents";
import { must } from "./forms";
import { catalogMatches, listTasks, sequenceOf } from "./task-view";

/** A write is taken only on the strength of what the server allowed in a read that is still on the device. */

export const TASK_HAS_MOVED = "Задача обновилась. Сверьте изменения перед сохранением";

export function isOwnToWrite({ meta }: OutboxWrite): boolean {
  return canWrite() && meta.personalScope === personalScope();
}

/**
 * A file's body names no action, so its kind stands for one. That makes it comparable with the
 * actions a task offers.
 */
export function operationOf({ meta, body }: OutboxWrite): unknown {
  return meta.kind === "task-file" ? "upload" : body.action;
}

async function demandOfferedByTask(write: OutboxWrite): Promise<void> {
  const { body, meta } = write;
  const task = (await listTasks()).find(({ id }) => id === meta.taskId);
  const isSamePerson = body.expectedActorId === principal() && body.expectedEmployeeId === employeeId();
  must(
    task && task.city === body.expectedCity && isSamePerson,
    "Исходная задача недоступна. Сначала откройте её с интернетом",
  );
  const { pending, confirmed } = await outbox().actionsSnapshot();
  const isInChain = (row: Pick<OutboxWrite, "path" | "body">) =>
    Number(idInPath(row.path)) === task.id && row.body.expectedBaseline === body.expectedBaseline;
  const waiting = pending.filter((row) => row.meta.kind === "task-command" && isInChain(row));
  const hasChain = waiting.length > 0 || confirmed.some((row) => row.kind === "task-command" && isInChain(row));
  // An older baseline passes while a command on it waits or is confirmed. Say the first command
  // was queued on baseline A and the saved task then moved to B: a second command on A still
  // follows the first and is taken, but without the first it is refused.
  must(task.offlineBaseline === body.expectedBaseline || hasChain, TASK_HAS_MOVED);
  // Operations that wait on this baseline were admitted before, so the same one may be queued
  // again even if the task no longer lists it, as with several ticks in a row.
  const offered: unknown[] = [...(task.offlineActions ?? []), ...waiting.map(operationOf)];
  must(offered.includes(operationOf(write)), "Это действие недоступно без свежей задачи");
}

export async function authorityFor(write: OutboxWrite): Promise<WriteAuthority> {
  const { body, meta } = write;
  const holds = guard();
  must(isOwnToWrite(write), "Исходный аккаунт и права не подтверждены");
  if (meta.kind === "task-create-files") {
    must(
      (await catalogMatches(body)) && isPresentActor(body.expectedActor),
      "Сохранённый каталог или полномочия изменились",
    );
  } else if (meta.kind === "document-upload") {
    const capabilities = await getDocumentCapabilities();
    const isAllowed = capabilities.some(
      (each) => isForCapability(body, each) && Number(body.sizeBytes) <= each.maxBytes,
    );
    must(isAllowed, "Откройте исходную папку с интернетом. Локальный доступ — 24 часа");
  } else {
    await demandOfferedByTask(write);
  }
  // The guard was made before the waits above, so a change of account during them ends here and
  // not in a granted write.
  demand(holds);
  return { valid: () => holds() && isOwnToWrite(write) };
}

/**
 * One rising chain per task and baseline. A file joins it, but nothing is chained to a file: commands name theirs. Nor
 * to a refused command, which would hold back all that is done after it.
 */
export function chain({ actorRef, meta, body }: OutboxEntry, rows: ChainRow[]): void {
  if (meta.kind !== "task-command" && meta.kind !== "task-file") return;
  const [latest] = rows
    .filter((row) => row.meta.kind === "task-command" && row.actorRef === actorRef)
    .filter((row) => "type" in row || row.status === "pending")
    .filter((row) => row.meta.personalScope === meta.personalScope && row.meta.taskId === meta.taskId)
    .filter((row) => row.body.expectedBaseline === body.expectedBaseline)
    .sort((a, b) => sequenceOf(b) - sequenceOf(a));
  // Rises even when the device's clock was set back. At clock 1000 with a latest number of 1005
  // the result is 1006; with a latest of 900 it is 1001.
  meta.taskSequence = Math.max(Date.now(), latest ? sequenceOf(latest) : 0) + 1;
  if (latest) body.previousClientKey = latest.body.clientKey;
}
