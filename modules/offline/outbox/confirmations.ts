import type { StillCurrent } from "../../../contracts/globals/shell";
import type { ActionsSnapshot } from "../../../contracts/outbox";
import { readConfirmations } from "./confirmation-rows";
import { pwaTransact } from "./database";
import { pwaFence } from "./fence";
import { type KindedRow, pwaReminderWrite, pwaScopedWrite, pwaShiftWrite } from "./kinds";
import { oldestFirst, readEntries, renewStamps } from "./queue";
import { scopeTest } from "./rights";
import { PWA } from "./state";
import { whileNobodyWrites } from "./stillness";

/** What the server has proven, for as long as a screen or a later command may need it. */

/** Nearly always there is nothing, and screens ask at every tick. */
let hasNone: StillCurrent = () => false;

async function snapshotOf(isWanted: (row: KindedRow) => boolean): Promise<ActionsSnapshot> {
  const fence = pwaFence();
  if (!fence.holds() || hasNone()) return { pending: [], confirmed: [] };
  await renewStamps();
  const stands = whileNobodyWrites();
  const [entries, confirmations] = await pwaTransact([PWA.STORE, PWA.SNAPSHOTS], "readonly", (open) =>
    Promise.all([readEntries(open), readConfirmations(open, fence.actor)]),
  );
  if (!fence.holds()) return { pending: [], confirmed: [] };
  if (!entries.length && !confirmations.length) hasNone = () => stands() && fence.holds();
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
