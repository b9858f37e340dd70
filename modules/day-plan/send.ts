// One command on its way: into the outbox, or straight to the server.
import type { DayPlan, DayPlanCommand, DayPlanCommandName, DayPlanPayloads } from "../../contracts/day-plan";
import { warnOnFailure } from "../../lib/async";
import { newClientKey } from "../../lib/net/client-key";
import { adoptWithDrafts } from "./drafts";
import { apiScope } from "./options";
import { handOver, offlinePlanOperation } from "./outbox";
import { isDenial, PLAN_PATH, planIn, readOwner, readPlan, request } from "./reads";
import { isSavedPlan, planWriteReady } from "./saved-copy";
import { type DayPlanEditorState, type DayPlanPending, isCurrent, isSameActor } from "./state";

const MOVED_ON = "Город, дата или аккаунт изменились. Подтверждение прежнего плана не применяется к открытому экрану.";

export function commandBody<Name extends DayPlanCommandName>(
  { options, plan }: DayPlanEditorState,
  command: Name,
  payload: DayPlanPayloads[Name],
): DayPlanCommand<Name> {
  const { city, date } = options;
  const expectedPlanRevision = plan?.header.revision ?? 0;
  return { city, date, ...apiScope(options), command, payload, expectedPlanRevision, idempotencyKey: newClientKey() };
}

/** Taken before a wait: true while this editor stands before the same person in the same place. */
export function editorOwner(state: DayPlanEditorState): () => boolean {
  return readOwner(state.host, () => isCurrent(state) && isSameActor(state));
}

/** What the server holds now; the device's saved copy proves nothing. */
export async function readLivePlan({ host, options }: DayPlanEditorState): Promise<DayPlan> {
  const plan = await readPlan(host, options);
  if (isSavedPlan(plan)) throw new Error("Сохранённое чтение не подтверждает отправку. Черновик сохранён.");
  return plan;
}

function demandWritable(state: DayPlanEditorState): void {
  if (state.plan && !planWriteReady(state.plan))
    throw new Error(
      "Сохранённый план доступен для просмотра. Черновик сохранён; обновите исходный план с подключением.",
    );
  if (state.workdayBlocked)
    throw new Error("Сначала подтвердите изменения Рабочего дня. Сохранённый план доступен только для просмотра.");
  if (!isSameActor(state)) throw new Error("Аккаунт изменился. Откройте план заново; прежний черновик не отправлен.");
  if (!isCurrent(state)) throw new Error("Город, дата или аккаунт изменились. Откройте план заново.");
}

/** Posts the command and makes the plan after it the editor's. */
export async function sendDirectly(
  state: DayPlanEditorState,
  body: DayPlanCommand,
  signal?: AbortSignal,
): Promise<DayPlan> {
  const isOwned = editorOwner(state);
  const headers = { "Content-Type": "application/json", Accept: "application/json" };
  const reply = await request(state.host, PLAN_PATH, {
    method: "POST",
    headers,
    body: JSON.stringify(body),
    signal,
  }).catch((error: unknown) => {
    if (isDenial(error)) state.accessDenied = true;
    throw error;
  });
  if (!isOwned()) throw new Error(MOVED_ON);
  let plan = planIn(reply);
  if (!plan) throw new Error("Сервер не подтвердил сохранённую версию плана");
  const shownRevision = state.plan?.header.revision ?? 0;
  if (reply.idempotent || plan.header.revision < shownRevision) plan = await readLivePlan(state);
  // Only a read reaches the device's saved copy, which offline edits will stand on.
  else if (plan.header.revision > shownRevision) warnOnFailure("[day plan] not read again", () => readLivePlan(state));
  if (!isOwned()) throw new Error(MOVED_ON);
  adoptWithDrafts(state, plan);
  return plan;
}

/** The acknowledged plan, or nothing when the command now waits in the outbox. */
export async function sendPending(state: DayPlanEditorState, pending: DayPlanPending): Promise<DayPlan | undefined> {
  demandWritable(state);
  const engine = globalThis.TarkelOfflineOperations;
  const operation = offlinePlanOperation(pending.body);
  if (engine && operation) return void (await handOver(state, pending, engine, operation));
  if (pending.durableAttempt) throw new Error("Исходная отправка ожидает подтверждения. Черновик сохранён.");
  state.refresh = pending.body.command === "prepare_workflow" ? new AbortController() : undefined;
  return sendDirectly(state, pending.body, state.refresh?.signal);
}
