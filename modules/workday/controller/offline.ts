import { parseMoney } from "../../../lib/domain/money";
import { asRecord, asText } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { rowFingerprint } from "../row-codec/compare";
import { asServerId } from "../row-codec/read-row";
import { markSettled } from "../writes";

/** The day read has granted the right to queue this day's writes, and there is an outbox to take them. */
export function offlineDayReady({ state }: WorkdayContext): boolean {
  const isGranted = state.dayId !== null && state._dayOfflineContext?.dayId === state.dayId;
  return isGranted && globalThis.TarkelOfflineOperations !== undefined;
}

function isOfThisDay({ state, bridge }: WorkdayContext, command: Record<string, unknown>): boolean {
  return command.entityKey === `workday:${state.dayId}` && command.expectedCity === bridge.currentCity();
}

/** Without an outbox the queue is empty. */
export async function workdayHasQueuedOperations(context: WorkdayContext): Promise<boolean> {
  const scope = globalThis.TarkelOfflineResources?.scope();
  const outbox = scope ? await globalThis.TarkelPWA?.pwaActionsSnapshot?.() : undefined;
  return (outbox?.pending ?? []).some(
    ({ meta, body }) => meta.kind === "operation-command" && meta.personalScope === scope && isOfThisDay(context, body),
  );
}

function confirmRow({ state }: WorkdayContext, command: Record<string, unknown>, receipt: unknown): void {
  const row = state.rows.find(
    (each) => each.id === command.client_key && each._offlinePendingClientKey === command.clientKey,
  );
  const shift = asRecord(asRecord(receipt).shift);
  const savedId = asServerId(shift.id);
  if (!row || savedId === null) return;
  row.savedId = savedId;
  row._revision = asServerId(shift.revision) ?? row._revision;
  // A row edited since it was queued stays unconfirmed for its next save.
  if (rowFingerprint(row) === row._offlineSentFingerprint) markSettled(row);
}

/** The outbox reports that the server has taken a queued write. */
export function takeOfflineConfirmation(context: WorkdayContext, detail: unknown): void {
  const { state, owners } = context;
  const { kind, body, receipt } = asRecord(detail);
  const command = asRecord(body);
  const operation = asText(command.offlineOperation);
  const isOurs = kind === "operation-command" && operation.startsWith("workday.") && isOfThisDay(context, command);
  if (!isOurs || state.route !== "today" || state.portalAs) return;
  if (operation === "workday.shift") confirmRow(context, command, receipt);
  const isQueuedPlan = operation === "workday.plan" && state._offlinePlanClientKey === command.clientKey;
  if (isQueuedPlan && parseMoney(state.plan) === Number(command.plan)) owners.drafts.resetPlanSave();
  owners.drafts.persistDraft();
  owners.merge.noteAcknowledgedWrite();
}
