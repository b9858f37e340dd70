/*
 * Gives screens the writes still waiting and those already confirmed, for the current actor and
 * within current rights. All the exported snapshots share one reader and differ in the kinds they
 * let through. An empty result is remembered until something is written or the fence falls, so
 * repeated calls skip the database.
 */
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { ActionsSnapshot } from "../../../contracts/outbox";
import { oldestFirst } from "./bodies";
import { readConfirmations } from "./confirmation-rows";
import { transactOutbox } from "./database";
import { accessFence } from "./fence";
import { isReminderWrite, isScopedWrite, isShiftWrite, type KindedRow } from "./kinds";
import { readEntries, renewStamps } from "./queue";
import { scopeTest } from "./rights";
import { OFFLINE } from "./state";
import { whileNobodyWrites } from "./stillness";

/** What the server has proven, for as long as a screen or a later command may need it. */

/** Nearly always there is nothing, and screens ask at every tick. */
let hasNone: StillCurrent = () => false;

async function snapshotOf(isWanted: (row: KindedRow) => boolean): Promise<ActionsSnapshot> {
  const fence = accessFence();
  if (!fence.holds() || hasNone()) return { pending: [], confirmed: [] };
  await renewStamps();
  const stands = whileNobodyWrites();
  // Both stores are read in one transaction, so a write that is just being confirmed cannot be
  // missed between them.
  const [entries, confirmations] = await transactOutbox([OFFLINE.STORE, OFFLINE.SNAPSHOTS], "readonly", (open) =>
    Promise.all([readEntries(open), readConfirmations(open, fence.actor)]),
  );
  if (!fence.holds()) return { pending: [], confirmed: [] };
  // `entries` is not yet narrowed to this actor, so another person's waiting writes also keep the
  // shortcut off. `stands` was taken before the read, so a write during it counts.
  if (!entries.length && !confirmations.length) hasNone = () => stands() && fence.holds();
  const isCurrent = scopeTest();
  const own = entries.filter(({ actorRef }) => actorRef === fence.actor);
  return {
    pending: oldestFirst(own.filter(isWanted).filter(isCurrent)),
    confirmed: confirmations.filter(isWanted).filter(isCurrent),
  };
}

/**
 * Queue entries carry the kind in `meta`, confirmations at the top level.
 */
const kindOf = (row: KindedRow) => row.meta?.kind ?? row.kind ?? "";

/** New candidates are shown by their own lists alone. */
export const actionsSnapshot = (): Promise<ActionsSnapshot> =>
  snapshotOf((row) => isScopedWrite(row) && kindOf(row) !== "hiring-create");
/**
 * The prefix also matches `hiring-create`, which `actionsSnapshot` leaves out.
 */
export const hiringActionsSnapshot = (): Promise<ActionsSnapshot> =>
  snapshotOf((row) => kindOf(row).startsWith("hiring-"));
export const shiftActionsSnapshot = (): Promise<ActionsSnapshot> => snapshotOf(isShiftWrite);
export const reminderActionsSnapshot = (): Promise<ActionsSnapshot> => snapshotOf(isReminderWrite);
