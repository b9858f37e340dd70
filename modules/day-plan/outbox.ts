// The plan's commands wait in the device's outbox, also online. This is the way in, and the way out for a refused one.
import type { DayPlanCommand } from "../../contracts/day-plan";
import type { OfflineOperations } from "../../contracts/offline-operations";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { newClientKey } from "../../lib/net/client-key";
import { PLAN_PATH } from "./reads";
import { takeOverRemarks } from "./remarks";
import { type DayPlanEditorState, type DayPlanPending, rowOf } from "./state";
import { entityKeyOf, entriesOf, persist } from "./stored";
import { personLabel } from "./values";

const ROW_NOTES = ["note", "riskReason", "riskLevel"];

/** Nothing for a command that is only ever sent directly. */
export function offlinePlanOperation({ command, payload }: DayPlanCommand): string | undefined {
  if (command === "prepare_workflow" || command === "preview_replacement") return undefined;
  if (command === "set_header") return "dayplan.summary_note";
  const changed = "changes" in payload ? Object.keys(payload.changes) : [];
  return changed.length && changed.every((field) => ROW_NOTES.includes(field)) ? "dayplan.row_note" : "dayplan.command";
}

/**
 * A refused entry holds back every later command of its plan. What was typed is in a draft, so the entry may go.
 * False while the editor's own is on its way again: somebody has retried it from the queue.
 */
export async function discardRefused(state: DayPlanEditorState): Promise<boolean> {
  await takeOverRemarks(state);
  const ownKey = state.refused?.body.clientKey;
  const entries = await entriesOf(state);
  for (const entry of entries) if (entry.status === "failed") await globalThis.TarkelPWA?.discardRejected(entry);
  state.refused = null;
  return !entries.some(({ body, status }) => status === "pending" && body.clientKey === ownKey);
}

async function isInOutbox(clientKey: string): Promise<boolean> {
  const snapshot = await globalThis.TarkelPWA?.actionsSnapshot().catch(() => undefined);
  return [...(snapshot?.pending ?? []), ...(snapshot?.confirmed ?? [])].some(
    ({ body }) => body.clientKey === clientKey,
  );
}

export async function handOver(
  state: DayPlanEditorState,
  pending: DayPlanPending,
  engine: OfflineOperations,
  operation: string,
): Promise<void> {
  const { body, offlineCurrent: current, offlineActor } = pending;
  if (!current || !offlineActor)
    throw new Error("Откройте исходный план с подключением. Изменения сохранены в черновике.");
  if (!isCanonicallyEqual(state.plan?.offlineOperations?.actor ?? null, offlineActor))
    throw new Error("Аккаунт или права изменились. Исходное предложение сохранено.");
  await discardRefused(state);

  body.date = current.plan.businessDate;
  body.expectedPlanRevision = current.plan.header.revision;
  body.clientKey ??= `op:${newClientKey()}`;
  pending.durableAttempt = true;
  persist(state);
  try {
    const row = rowOf(state, pending.id);
    const title = ["План дня", state.options.cityTitle, ...(row ? [personLabel(row)] : [])].join(" · ");
    const command = { domain: "dayplan", operation, city: body.city, current, entityKey: entityKeyOf(body) };
    await engine.request(PLAN_PATH, { method: "POST", body }, { ...command, title });
  } catch (error) {
    // A command that the engine turned away is nowhere, and must not be called safe.
    pending.durableAttempt = await isInOutbox(body.clientKey);
    if (!pending.durableAttempt) throw error;
  }
  pending.queued = true;
}
