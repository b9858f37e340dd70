import type { ActionsSnapshot, OutboxEntry, ScopedConfirmation, ScopedKind } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { asText } from "../../../lib/parse";
import { withoutFiles } from "./bodies";
import { idsStartingWith, type OpenTransaction, pwaTransact } from "./database";
import { dropCommandDraft } from "./drafts";
import { pwaFence } from "./fence";
import { familyOfRow, isScopedKind, type KindedRow, pwaReminderWrite, pwaScopedWrite, pwaShiftWrite } from "./kinds";
import { presentHooks } from "./owners";
import { oldestFirst, readEntries, readStored } from "./queue";
import { receiptFlaw } from "./receipts";
import { isInScope, scopeTest } from "./rights";
import { PWA } from "./state";

const IDENTITY_MOVED = "Аккаунт изменился — подтверждение требует сверки";
const NOT_STORED = "Подтверждение не сохранено";

const idPrefix = (actor: string) => `${actor}|scoped-confirmation|`;

export async function readConfirmations(
  { store, read }: OpenTransaction,
  actor: string,
): Promise<ScopedConfirmation[]> {
  const rows = await read<ScopedConfirmation[]>(store(PWA.SNAPSHOTS).getAll(idsStartingWith(idPrefix(actor))));
  return rows.filter((row) => row.type === "scoped-confirmation" && row.schema === 1 && row.actorRef === actor);
}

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

/**
 * Replaces a proven entry by its confirmation in one transaction, so a write is never both and never neither.
 * False when another tab was first.
 */
export async function pwaScopedConfirm(entry: OutboxEntry, reply: Reply): Promise<boolean> {
  const fence = pwaFence(entry.actorRef);
  if (!fence.holds()) throw new Error(IDENTITY_MOVED);
  await demandProof(entry, reply);
  if (!fence.holds()) throw new Error(IDENTITY_MOVED);
  async function confirm(open: OpenTransaction): Promise<boolean> {
    const stored = await readStored(open, entry);
    if (!fence.holds()) throw new Error(NOT_STORED);
    if (!stored || !isScopedKind(stored.meta.kind) || !isInScope(stored)) return false;
    open.store(PWA.SNAPSHOTS).put(confirmationOf(stored, stored.meta.kind, reply));
    open.store(PWA.STORE).delete(stored.id);
    await dropCommandDraft(open, stored, "confirmed");
    return true;
  }
  const isStored = await pwaTransact([PWA.STORE, PWA.SNAPSHOTS], "readwrite", confirm, NOT_STORED);
  return isStored && fence.holds() && isInScope(entry);
}

async function snapshotOf(isWanted: (row: KindedRow) => boolean): Promise<ActionsSnapshot> {
  const fence = pwaFence();
  if (!fence.holds()) return { pending: [], confirmed: [] };
  const [entries, confirmations] = await pwaTransact([PWA.STORE, PWA.SNAPSHOTS], "readonly", (open) =>
    Promise.all([readEntries(open), readConfirmations(open, fence.actor)]),
  );
  if (!fence.holds()) return { pending: [], confirmed: [] };
  const isCurrent = scopeTest();
  const own = entries.filter(({ actorRef }) => actorRef === fence.actor);
  return {
    pending: oldestFirst(own.filter(isWanted).filter(isCurrent)),
    confirmed: confirmations.filter(isWanted).filter(isCurrent),
  };
}

const kindOf = (row: KindedRow) => row.meta?.kind ?? row.kind ?? "";

/** New candidates are shown by their own lists alone. */
export const pwaActionsSnapshot = (): Promise<ActionsSnapshot> =>
  snapshotOf((row) => pwaScopedWrite(row) && kindOf(row) !== "hiring-create");
export const pwaHiringActionsSnapshot = (): Promise<ActionsSnapshot> =>
  snapshotOf((row) => kindOf(row).startsWith("hiring-"));
export const pwaShiftActionsSnapshot = (): Promise<ActionsSnapshot> => snapshotOf(pwaShiftWrite);
export const pwaReminderActionsSnapshot = (): Promise<ActionsSnapshot> => snapshotOf(pwaReminderWrite);
