import type { ActionsSnapshot, ChainRow, OutboxEntry, ScopedConfirmation, WriteBody } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { canDoWithout, changeSameCount, recordKind } from "../../../lib/domain/offline-catalogue";
import { asRecord } from "../../../lib/parse";
import { chainedTo } from "../outbox/bodies";

/**
 * Several commands may wait for one entity. They all carry the baseline from before the first, and each names the
 * one before it, so the server can tell the chain's own changes from anybody else's.
 */

export const COMMAND_KIND = "operation-command";

type Row = OutboxEntry | ScopedConfirmation;

const isConfirmation = (row: Row): row is ScopedConfirmation => "type" in row;
const marksOf = (row: Row) => (isConfirmation(row) ? row : row.meta);
const sequenceOf = (row: Row) => marksOf(row).operationSequence ?? row.createdAt;

export function newest<Kind extends Row>(rows: readonly Kind[]): Kind | undefined {
  return rows.toSorted((a, b) => sequenceOf(b) - sequenceOf(a))[0];
}

export function isOfEntity(row: Row, command: WriteBody, scope: string | undefined): boolean {
  const { kind, personalScope } = marksOf(row);
  const { entityKey, expectedCity, offlineOperation } = row.body;
  return (
    kind === COMMAND_KIND &&
    personalScope === scope &&
    entityKey === command.entityKey &&
    expectedCity === command.expectedCity &&
    recordKind(offlineOperation) === recordKind(command.offlineOperation)
  );
}

/**
 * Without the refused ones, and those stuck behind them, that a new command need not wait for. A new count is made from what the
 * screen shows, and that leaves out the refused ones, but not those that were `answered` only since.
 */
export function rowsInTheWay(
  command: WriteBody,
  rows: OutboxEntry[],
  answered: readonly OutboxEntry[] = [],
): OutboxEntry[] {
  const refused = rows.filter(({ status }) => status !== "pending");
  const stuck = new Set([...refused, ...refused.flatMap((row) => chainedTo(row, rows))]);
  const isShown = (row: OutboxEntry) => answered.some(({ id }) => id === row.id);
  const isFree = (row: OutboxEntry) =>
    canDoWithout(row.body, command) || (changeSameCount(row.body, command) && !isShown(row));
  return rows.filter((row) => !stuck.has(row) || !isFree(row));
}

const startsFrom = (row: Row, baseline: unknown) => isCanonicallyEqual(row.body.expectedCurrent, baseline);

/** By a colleague, or by a waiting command whose answer is late or was lost. */
export class DataChanged extends Error {
  constructor(readonly waiting: readonly OutboxEntry[]) {
    super("Данные изменились, пока предыдущая команда ожидала отправки. Сверьте исходное предложение");
  }
}

/**
 * The baseline of a new command, given what the screen shows and the entity's commands on this device. `answered` still waited
 * when the person made it.
 */
export function effectiveCurrent(
  current: unknown,
  currentHash: string,
  { pending, confirmed }: ActionsSnapshot,
  answered: readonly OutboxEntry[],
): unknown {
  if (pending.some(({ status }) => status !== "pending")) {
    throw new Error("Предыдущее изменение требует сверки. Исходное предложение сохранено");
  }
  // The screen shows what an earlier command of a chain that still runs has left.
  const joined = newest(
    confirmed.filter(
      ({ receipt, body }) =>
        asRecord(receipt.offlineReceipt).afterHash === currentHash &&
        [...pending, ...answered].some((row) => startsFrom(row, body.expectedCurrent)),
    ),
  );
  if (joined) return joined.body.expectedCurrent;
  if (pending.length && !pending.some((row) => startsFrom(row, current))) throw new DataChanged(pending);
  return current;
}

export function chain(entry: OutboxEntry, rows: ChainRow[]): void {
  if (entry.meta.kind !== COMMAND_KIND) return;
  // A repeat under its own key may find that the first one has just been confirmed. It must not follow itself.
  const ofEntity = rows.filter(
    (row) =>
      row.actorRef === entry.actorRef &&
      row.body.clientKey !== entry.body.clientKey &&
      isOfEntity(row, entry.body, entry.meta.personalScope),
  );
  const entries = ofEntity.flatMap((row) => (isConfirmation(row) ? [] : row));
  const waiting = rowsInTheWay(entry.body, entries).filter(({ status }) => status === "pending");
  const previous = newest(
    [...ofEntity.filter(isConfirmation), ...waiting].filter((row) => startsFrom(row, entry.body.expectedCurrent)),
  );
  entry.meta.operationSequence = Math.max(Date.now(), previous ? sequenceOf(previous) : 0) + 1;
  if (previous) entry.body.previousClientKey = previous.body.clientKey;
}

/** Throws while the command that this one follows is not proven. */
export function demandPredecessor({ body, meta }: OutboxEntry, { pending, confirmed }: ActionsSnapshot): void {
  const isPrevious = (row: Row) => row.body.clientKey === body.previousClientKey;
  if (pending.some(isPrevious)) throw new Error("Ожидает подтверждения предыдущего изменения");
  const previous = confirmed.find(
    (row) => isPrevious(row) && isOfEntity(row, body, meta.personalScope) && startsFrom(row, body.expectedCurrent),
  );
  const { accepted, clientKey } = asRecord(previous?.receipt.offlineReceipt);
  if (accepted !== true || clientKey !== body.previousClientKey) {
    throw new Error("Подтверждение предыдущего изменения отсутствует. Исходное предложение сохранено");
  }
}
