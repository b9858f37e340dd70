/*
 * Turns a server reply to a queued scoped write into a lasting confirmation. The reply is first
 * checked as proof, then one transaction removes the queue entry, stores the confirmation and
 * queues a follow-up write if the kind's hooks ask for one. When the device cannot store that, the
 * confirmation is held in the page's memory, and every later confirmation that gets through tries
 * again to make room for it. The access fence is asked again after the waits, because the account
 * may change during any of them.
 */
import type { OutboxEntry, ScopedConfirmation, ScopedKind, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { isStorageFailure } from "../../../lib/device-database";
import { newClientKey } from "../../../lib/net/client-key";
import { asText } from "../../../lib/parse";
import { chainedTo, withoutFiles } from "./bodies";
import { heldConfirmations, holdConfirmations, idPrefix } from "./confirmation-rows";
import { type OpenTransaction, transactOutbox } from "./database";
import { dropCommandDraft } from "./drafts";
import { accessFence } from "./fence";
import { familyOfRow, isScopedKind } from "./kinds";
import { presentHooks } from "./owners";
import { queueRecords, readStored } from "./queue";
import { receiptFlaw } from "./receipts";
import { isInScope } from "./rights";
import { OFFLINE } from "./state";

const IDENTITY_MOVED = "Аккаунт изменился — подтверждение требует сверки";
const NOT_STORED = "Подтверждение не сохранено";

/**
 * A flaw found in the receipt is thrown as the error text. Where the receipt check gives no
 * verdict, the kind's `acknowledged` hook decides, and it is asked only while the entry is in
 * scope. A missing hook counts as no proof, so the write stays queued.
 */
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
  // The id is built from the entry's own, so confirming the same entry twice overwrites one row.
  // Entry `k1` of actor `a` becomes `a|scoped-confirmation|k1`, which the prefix search in
  // `readConfirmations` finds.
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
 * Path, actor and meta carry over, except `meta.next`; attempts and error start afresh under a new
 * id.
 */
function followerOf({ path, actorRef, meta: { next, ...meta } }: OutboxEntry, body: WriteBody): OutboxEntry {
  const fresh = { id: newClientKey(), createdAt: Date.now(), attempts: 0, status: "pending", lastError: "" } as const;
  return { ...fresh, path, actorRef, body, meta };
}

/** A full device still deletes, and has room for the confirmations once the entries with their files are gone. */
async function makeRoom(): Promise<void> {
  const waiting = await queueRecords();
  // An entry that a waiting one is chained to is left out, and stays held until nothing in the
  // queue depends on it.
  const done = heldConfirmations().filter(({ entry }) => !chainedTo(entry, waiting).length);
  await transactOutbox([OFFLINE.STORE, OFFLINE.SNAPSHOTS], "readwrite", async (open) => {
    for (const { entry } of done) {
      open.store(OFFLINE.STORE).delete(entry.id);
      await dropCommandDraft(open, entry, "confirmed");
    }
  });
  // This has to be a second transaction: the deletions must have completed before their space can
  // be counted on. If it fails, the confirmations are still held in memory, and the next call
  // repeats both steps without harm.
  const note = ({ store }: OpenTransaction) => {
    for (const { confirmation } of done) store(OFFLINE.SNAPSHOTS).put(confirmation);
  };
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", note);
  // The list is read anew, so a confirmation that was held during the waits above is not lost.
  holdConfirmations(heldConfirmations().filter((each) => !done.includes(each)));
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
  let stored: OutboxEntry | undefined;
  async function confirm(open: OpenTransaction): Promise<boolean> {
    // The row is read again inside the transaction, since it may have changed or gone while the
    // proof was awaited. What is written below comes from this row and not from the argument.
    stored = await readStored(open, entry);
    if (!fence.holds()) throw new Error(NOT_STORED);
    if (!stored || !isScopedKind(stored.meta.kind) || !isInScope(stored)) return false;
    open.store(OFFLINE.SNAPSHOTS).put(confirmationOf(stored, stored.meta.kind, reply));
    open.store(OFFLINE.STORE).delete(stored.id);
    const next = presentHooks(stored.meta.kind).next?.(stored, reply);
    // Queued together with the deletion, so the follow-up cannot be lost between the two.
    if (next) open.store(OFFLINE.STORE).put(followerOf(stored, next));
    await dropCommandDraft(open, stored, "confirmed");
    return true;
  }
  // Takes over when the transaction fails. A follow-up write cannot be held in memory, so an entry
  // that has one rethrows and stays queued, as does any error that is not the device's.
  function hold(error: unknown): true {
    const kind = stored?.meta.kind;
    if (!isStorageFailure(error) || !stored || !isScopedKind(kind) || presentHooks(kind).next?.(stored, reply))
      throw error;
    holdConfirmations([...heldConfirmations(), { entry: stored, confirmation: confirmationOf(stored, kind, reply) }]);
    return true;
  }
  const places = [OFFLINE.STORE, OFFLINE.SNAPSHOTS];
  const isStored = await transactOutbox(places, "readwrite", confirm, NOT_STORED).catch(hold);
  // A failure here is swallowed because the confirmations remain held.
  if (heldConfirmations().length) await makeRoom().catch(() => {});
  // False after a change of account or rights too, although the confirmation is stored: the caller
  // then announces nothing to the new person.
  return isStored && fence.holds() && isInScope(entry);
}
