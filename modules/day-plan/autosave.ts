// The one lane in which the plan's commands travel, one at a time: drafts by themselves, the rest on request.
import type { DayPlanCommandName, DayPlanPayloads } from "../../contracts/day-plan";
import { finishCommand } from "./confirmed";
import { InvalidField, RowGone, snapshotCommand } from "./draft-command";
import { baselineOf, dropPress, isPress, showFirstError } from "./drafts";
import { discardRefused } from "./outbox";
import { followQueued } from "./queued";
import { failureText, PlanRefusal } from "./reads";
import { commandBody, readLivePlan, sendPending } from "./send";
import { type DayPlanEditorState, type DayPlanPending, editable, isCurrent } from "./state";
import { persist } from "./stored";

export const SAVE_FIRST = "Сначала сохраните изменения плана.";

const AUTOSAVE_DELAY_MS = 800;

/** Takes the lane for a piece of work, which must not throw. */
export function runInLane(state: DayPlanEditorState, work: () => Promise<boolean>): Promise<boolean> {
  state.running = work().finally(() => {
    state.running = null;
    if (!isCurrent(state)) return;
    persist(state);
    state.view.render(state);
    // A draft that is being typed has its own timer.
    void followQueued(state, () => state.timer ?? flush(state));
  });
  state.view.syncStatus(state);
  return state.running;
}

function noteFailure(state: DayPlanEditorState, id: string, error: unknown): void {
  const { pending } = state;
  if (pending?.body.command === "prepare_workflow") {
    // Nobody has asked for it, and nothing of theirs is unsaved. The next one follows in a minute.
    Object.assign(state, { pending: null, approvalReadStale: true });
    return;
  }
  // What could not be saved is not approved either.
  state.approvalAsked = null;
  const refusal = error instanceof PlanRefusal ? error : undefined;
  const inputName = error instanceof InvalidField ? error.inputName : undefined;
  state.failure = { id, message: failureText(error), inputName };
  state.conflict = error instanceof RowGone || refusal?.status === 409 || refusal?.code === "REVISION_CONFLICT";
  // After any other failure the server may have applied the command, so exactly this one is kept for a repeat.
  if (refusal && refusal.status < 500 && !state.pending?.durableAttempt) state.pending = null;
  if (state.conflict || state.pending) return;
  if (pending && refusal && isPress(pending)) dropPress(state, pending);
  else if (state.drafts.has(id)) state.errors.set(id, state.failure);
}

/** True once acknowledged; false when it waits in the outbox or has failed. */
async function send(state: DayPlanEditorState, id: string, build: () => DayPlanPending): Promise<boolean> {
  try {
    const pending = build();
    state.pending = pending;
    persist(state);
    state.view.syncStatus(state);
    const plan = await sendPending(state, pending);
    if (plan) await finishCommand(state, plan, pending);
    else showFirstError(state);
    return Boolean(plan);
  } catch (error) {
    noteFailure(state, id, error);
    return false;
  }
}

function isLaneOpen(state: DayPlanEditorState): boolean {
  return isCurrent(state) && editable(state) && !state.opening && !state.conflict && !state.pending && !state.composing;
}

function nextDraft({ drafts, errors }: DayPlanEditorState) {
  return [...drafts].find(([id]) => !errors.has(id));
}

async function sendDrafts(state: DayPlanEditorState): Promise<boolean> {
  for (let next = nextDraft(state); next && state.plan && isLaneOpen(state); next = nextDraft(state)) {
    const { plan } = state;
    const [id, draft] = next;
    await send(state, id, () => snapshotCommand(state, plan, id, draft));
  }
  await sendApproval(state);
  return !state.failure && !state.drafts.size;
}

/** Of the plan with everything in it that was unsaved at the press. */
async function sendApproval(state: DayPlanEditorState): Promise<void> {
  const { plan, approvalAsked: approved } = state;
  if (!plan || !isApprovalDue(state) || approved === null) return;
  state.approvalAsked = null;
  const { contentSha256 } = plan.header.regionalApproval;
  const body = commandBody(state, "set_regional_approval", { approved, contentSha256 });
  await send(state, "approval", () => ({ id: "approval", body, ...baselineOf(plan) }));
}

const isApprovalDue = (state: DayPlanEditorState) =>
  state.approvalAsked !== null && !state.drafts.size && isLaneOpen(state);

export function cancelAutosave(state: DayPlanEditorState): void {
  clearTimeout(state.timer);
  state.timer = undefined;
}

/** What is left of it stays on the device. */
export function endEditor(state: DayPlanEditorState): void {
  cancelAutosave(state);
  clearTimeout(state.renderTimer);
  persist(state);
  state.life.abort();
}

/** Sends the drafts now, and answers whether the server has acknowledged them all. */
export async function flush(state: DayPlanEditorState): Promise<boolean> {
  cancelAutosave(state);
  while (state.running) await state.running;
  if (state.composing || state.conflict || state.pending) return false;
  if (!isLaneOpen(state) || !(nextDraft(state) || isApprovalDue(state))) return !state.drafts.size;
  return runInLane(state, () => sendDrafts(state));
}

export function schedule(state: DayPlanEditorState, delay = AUTOSAVE_DELAY_MS): void {
  cancelAutosave(state);
  if (!isCurrent(state)) return;
  persist(state);
  state.view.syncStatus(state);
  if (!state.composing && editable(state)) state.timer = setTimeout(() => flush(state), delay);
}

/** Repeats exactly the command that got no answer; without one, gives the failed draft another try. */
export async function retry(state: DayPlanEditorState): Promise<void> {
  const { pending, plan } = state;
  if (state.running || state.conflict || !plan) return;
  if (pending?.queued) return void (navigator.onLine && globalThis.TarkelPWA?.flushQueue());
  if (pending && !pending.offlineCurrent) Object.assign(pending, baselineOf(plan));

  await runInLane(state, async () => {
    // The outbox takes a command only on a leased read that the device holds, which may be what was missing.
    if (pending?.offlineCurrent && navigator.onLine) await readLivePlan(state).catch(() => undefined);
    if (pending) return send(state, pending.id, () => pending);
    state.errors.delete(state.failure?.id ?? "");
    showFirstError(state);
    return discardRefused(state).catch(() => false);
  });
  await flush(state);
}

/** A one-off command. Its payload is worked out after the wait, from the plan as it is by then. */
export async function action<Name extends DayPlanCommandName>(
  state: DayPlanEditorState,
  command: Name,
  payloadOf: () => DayPlanPayloads[Name] | undefined,
  id = "action",
): Promise<void> {
  while (state.running) await state.running;
  const { plan } = state;
  if (!isCurrent(state) || !plan) return;
  const isBlocked = Boolean(state.pending || state.failure || state.drafts.size);
  const payload = isBlocked ? undefined : payloadOf();
  if (isBlocked) state.cardError = SAVE_FIRST;
  if (!payload) return state.view.render(state);
  const pending = { id, body: commandBody(state, command, payload), ...baselineOf(plan) };
  const sending = runInLane(state, () => send(state, id, () => pending));
  state.view.render(state);
  await sending;
}
