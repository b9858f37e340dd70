import type { OutboxEntry, ScopedConfirmation, ScopedKind, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { newClientKey } from "../../../lib/net/client-key";
import { asText } from "../../../lib/parse";
import { withoutFiles } from "./bodies";
import { idPrefix } from "./confirmation-rows";
import { type OpenTransaction, transactOutbox } from "./database";
import { dropCommandDraft } from "./drafts";
import { accessFence } from "./fence";
import { familyOfRow, isScopedKind } from "./kinds";
import { presentHooks } from "./owners";
import { readStored } from "./queue";
import { receiptFlaw } from "./receipts";
import { isInScope } from "./rights";
import { OFFLINE } from "./state";

const IDENTITY_MOVED = "Аккаунт изменился — подтверждение требует сверки";
const NOT_STORED = "Подтверждение не сохранено";

async function demandProof(entry: OutboxEntry, reply: Reply): Promise<void> {
  const flaw = receiptFlaw(entry, reply);
  if (flaw) throw new Error(flaw);
  if (flaw === "" || (isInScope(entry) && (await presentHooks(entry.meta.kind).acknowledged?.(entry, reply)))) return;
  const family = familyOfRow(entry);
  if (family === "resource") throw new Error("Подтверждение неполное. Исходный файл и ключ сохранены");
  if (family === "own") throw new Error("Подтверждение неполное. Исходные данные и ключ сохранены");
  throw new Error("Квитанция команды не подтверждена. Исходная запись сохранена");
}

function confirmationOf(entry: OutboxEntry, kind: ScopedKind, receipt: Reply): ScopedConfirmation {
  const { actorRef, path, body, createdAt } = entry;
  const { personalScope, noteSequence, taskSequence, operationSequence } = entry.meta;
  return {
    id: idPrefix(actorRef) + entry.id,
    type: "scoped-confirmation",
    schema: 1,
    actorRef,
    path,
    body: presentHooks(kind).confirmationBody?.(entry) ?? withoutFiles(body),
    receipt,
    kind,
    city: asText(body.city || body.expectedCity),
    personalScope,
    createdAt,
    noteSequence,
    taskSequence,
    operationSequence,
    savedAt: Date.now(),
  };
}

function followerOf({ path, actorRef, meta: { next, ...meta } }: OutboxEntry, body: WriteBody): OutboxEntry {
  const fresh = { id: newClientKey(), createdAt: Date.now(), attempts: 0, status: "pending", lastError: "" } as const;
  return { ...fresh, path, actorRef, body, meta };
}

/**
 * Replaces a proven entry by its confirmation in one transaction, so a write is never both and never neither.
 * False when another tab was first.
 */
export async function confirmScoped(entry: OutboxEntry, reply: Reply): Promise<boolean> {
  const fence = accessFence(entry.actorRef);
  if (!fence.holds()) throw new Error(IDENTITY_MOVED);
  await demandProof(entry, reply);
  if (!fence.holds()) throw new Error(IDENTITY_MOVED);
  async function confirm(open: OpenTransaction): Promise<boolean> {
    const stored = await readStored(open, entry);
    if (!fence.holds()) throw new Error(NOT_STORED);
    if (!stored || !isScopedKind(stored.meta.kind) || !isInScope(stored)) return false;
    open.store(OFFLINE.SNAPSHOTS).put(confirmationOf(stored, stored.meta.kind, reply));
    open.store(OFFLINE.STORE).delete(stored.id);
    const next = presentHooks(stored.meta.kind).next?.(stored, reply);
    if (next) open.store(OFFLINE.STORE).put(followerOf(stored, next));
    await dropCommandDraft(open, stored, "confirmed");
    return true;
  }
  const isStored = await transactOutbox([OFFLINE.STORE, OFFLINE.SNAPSHOTS], "readwrite", confirm, NOT_STORED);
  return isStored && fence.holds() && isInScope(entry);
}
