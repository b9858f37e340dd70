import type { ChainRow, OutboxEntry, OutboxMeta, ScopedConfirmation } from "../../../contracts/outbox";
import { newClientKey } from "../../../lib/net/client-key";
import { noteStored } from "../../../lib/net/waited-writes";
import { findTwin, placeLast, rowsAhead } from "./admission";
import { authorityFor, NOT_QUEUEABLE } from "./authority";
import { copyWithFiles, idInPath, intentKey } from "./bodies";
import { readConfirmations } from "./confirmation-rows";
import { type OpenTransaction, transactOutbox } from "./database";
import { dropSentDraft } from "./drafts";
import { accessFence } from "./fence";
import { announceStored } from "./hold";
import { isReminderWrite, isScopedKind, isShiftWrite } from "./kinds";
import { makeWay } from "./make-way";
import { presentHooks } from "./owners";
import { NOT_QUEUED, queuedEntries, readEntries } from "./queue";
import { isInScope } from "./rights";
import { host, OFFLINE } from "./state";
import { inspectStorage } from "./storage-status";
import { isQueueablePath, kindOfWrite } from "./whitelist";

const ACCESS_OFF = "Офлайн-доступ выключен. Подключись к интернету; форма сохранена";

/** With offline access off the outbox still carries the writes of a device that is online. */
function captureMayCreate(): () => boolean {
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  return () => isAccessOn() || (navigator.onLine && !host().getState().offlineStartup);
}

function asChainRow(confirmation: ScopedConfirmation): ChainRow {
  const { kind, personalScope, taskSequence, operationSequence, path } = confirmation;
  const taskId = path.startsWith("/api/tasks/") ? Number(idInPath(path)) || undefined : undefined;
  return { ...confirmation, meta: { kind, personalScope, taskSequence, operationSequence, taskId } };
}

/**
 * Stores a write until the server proves it, and answers its entry, or the equal one that waits already. It does not
 * send: the caller starts a pass. A refusal is an error with the text for the person.
 */
export async function queueWrite(
  path: string,
  fields: object,
  given: OutboxMeta = {},
  nextRetryAt = 0,
): Promise<OutboxEntry> {
  const mayCreate = captureMayCreate();
  if (!mayCreate()) throw new Error(ACCESS_OFF);
  void inspectStorage({ requestPersistence: true });
  const fence = accessFence();
  const body = copyWithFiles(fields ?? {});
  const kind = kindOfWrite(path, body);
  const isScoped = isScopedKind(kind);
  const meta: OutboxMeta = {
    ...copyWithFiles(given),
    kind: given.kind ?? (isScoped ? undefined : kind),
    madeOnline: navigator.onLine,
  };
  noteStored(intentKey(body));

  const authority = await authorityFor({ path, body, meta });
  // Under another kind a write would be sent without the checks of its own.
  if (meta.kind !== kind || !isQueueablePath(path, body)) throw new Error(NOT_QUEUEABLE);
  if (!fence.holds() || [meta.actorRef, body.expected_actor].some((named) => named && named !== fence.actor)) {
    throw new Error("Аккаунт изменился — запись оставлена в исходном черновике");
  }
  const entry: OutboxEntry = {
    id: newClientKey(),
    path,
    actorRef: fence.actor,
    body,
    meta,
    createdAt: Date.now(),
    attempts: 0,
    status: "pending",
    lastError: "",
    ...(nextRetryAt && { nextRetryAt }),
  };

  async function store(open: OpenTransaction): Promise<OutboxEntry> {
    const hooks = presentHooks(kind);
    const rows = await readEntries(open);
    const confirmations = hooks.chain ? await readConfirmations(open, fence.actor) : [];
    if (!fence.holds()) throw new Error("Аккаунт изменился — форма сохранена");
    if (!mayCreate()) throw new Error(isScoped ? "Офлайн-доступ выключен. Форма сохранена" : ACCESS_OFF);
    if (!authority.valid() || !isInScope(entry)) throw new Error(NOT_QUEUED);
    const twin = findTwin(entry, rows);
    await dropSentDraft(open, entry);
    if (twin) return twin;
    placeLast(entry, rows);
    hooks.chain?.(entry, [
      ...rows.filter(({ actorRef }) => actorRef === fence.actor),
      ...confirmations.map(asChainRow),
    ]);
    open.store(OFFLINE.STORE).put(entry);
    return entry;
  }
  if (isShiftWrite(entry) || isReminderWrite(entry)) await makeWay(rowsAhead(entry, await queuedEntries()));
  // "Saved on the device" must also hold for a phone whose battery dies in the next moment.
  const onDisk = { durability: "strict" } as const;
  const stored = await transactOutbox([OFFLINE.STORE, OFFLINE.SNAPSHOTS], "readwrite", store, NOT_QUEUED, onDisk);
  if (stored === entry) announceStored(entry);
  return stored;
}
