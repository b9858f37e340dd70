// Follows the editor's command through the outbox to its end: confirmed, refused or removed.
import type { DayPlan, DayPlanBaseline } from "../../contracts/day-plan";
import { sleep } from "../../lib/async";
import { asRecord, isRecord } from "../../lib/parse";
import { type FollowedWrite, followWrite } from "../../lib/screen/follow";
import { finishCommand, showAddedPerson } from "./confirmed";
import { adopt, dropPress, isPress, moveBaseline, showFirstError } from "./drafts";
import { moveToFreshPlan } from "./fresh-plan";
import { editorOwner, readLivePlan } from "./send";
import {
  type DayPlanDraft,
  type DayPlanEditorState,
  type DayPlanPending,
  hasUnconfirmed,
  isAddition,
  isCurrent,
} from "./state";
import { persist } from "./stored";
import { isUndisputed, readTheirs } from "./theirs";

export const RESTORED_DRAFT = "Восстановили неподтверждённый черновик. Проверьте его и повторите отправку.";

const READ_AGAIN_MS = 3000;

const followed = new WeakSet<DayPlanPending>();

function isBaseline(value: unknown): value is DayPlanBaseline {
  return isRecord(asRecord(asRecord(value).plan).header);
}

/** False while no real read is possible: the command then stays the pending one. */
async function confirm(state: DayPlanEditorState, pending: DayPlanPending, after: unknown): Promise<boolean> {
  const isOwned = editorOwner(state);
  const plan = await readLivePlan(state).catch(() => undefined);
  if (!plan || !isOwned() || state.pending !== pending) return false;
  adopt(state, plan);
  if (isBaseline(after)) moveBaseline(state, pending.offlineCurrent, after);
  await finishCommand(state, plan, pending);
  return true;
}

/** The draft stays, and is not sent again until the person edits it or asks for that. */
function release(state: DayPlanEditorState, { id }: DayPlanPending, message: string): void {
  state.pending = null;
  state.approvalAsked = null;
  if (state.drafts.has(id)) state.errors.set(id, { id, message });
  showFirstError(state);
}

/** Without what was pressed and waits for these values to be saved: that corrects none of them. */
const typedIn = (draft?: DayPlanDraft) => JSON.stringify({ ...draft?.values, outcome: undefined });

function refuse(state: DayPlanEditorState, pending: DayPlanPending, write: FollowedWrite & { state: "refused" }): void {
  const { id, draft } = pending;
  if (isPress(pending) && !write.entry.conflict) dropPress(state, pending);
  release(state, pending, write.message);
  state.refused = pending;
  state.conflict = Boolean(write.entry.conflict);
  state.failure = state.errors.get(id) ?? { id, message: write.message };
  // The next draft is about to take the notice's place.
  if (!(draft && state.drafts.has(id)) && state.drafts.size && !state.conflict)
    state.host.toast(write.message, "error");
  const isCorrected = typedIn(state.drafts.get(id)) !== typedIn(draft);
  if (isCorrected && !state.conflict) state.errors.delete(id);
}

/** What a colleague has changed stands in nobody's way. */
async function goOn(
  state: DayPlanEditorState,
  { id, body: { payload } }: DayPlanPending,
  plan: DayPlan,
): Promise<void> {
  await moveToFreshPlan(state, id, true, plan).catch(() => false);
  // They have added the same person, so no command is left whose answer would lead to the row.
  if (isAddition(id) && !state.drafts.has(id) && "employeeId" in payload) showAddedPerson(state, payload.employeeId);
}

/**
 * `sendNext` is called once the lane is free again. The promise settles when the outbox has first been heard and what
 * it said has been applied.
 */
export function followQueued(state: DayPlanEditorState, sendNext: () => void): Promise<void> {
  const { pending, host, life } = state;
  const key = pending?.durableAttempt && pending.body.clientKey;
  if (!pending || !key || followed.has(pending)) return Promise.resolve();
  followed.add(pending);
  const isAwaited = () => isCurrent(state) && state.pending === pending;

  return new Promise((heard) => {
    const hear = async (write: FollowedWrite) => {
      if (!isAwaited()) return heard();
      pending.queued = true;
      if (write.state === "refused") {
        // Before that nobody knows whether there is anything to ask.
        const theirs = write.entry.conflict ? await readTheirs(state, write.entry) : null;
        if (!isAwaited()) return heard();
        refuse(state, pending, write);
        state.theirs = theirs;
        if (theirs && isUndisputed(state, pending.id)) await goOn(state, pending, theirs.plan);
      }
      if (write.state === "removed") release(state, pending, RESTORED_DRAFT);
      while (write.state === "confirmed" && isAwaited() && !(await confirm(state, pending, write.baseline))) {
        heard();
        await sleep(READ_AGAIN_MS);
      }
      if (!isCurrent(state)) return heard();
      state.closePrompt &&= hasUnconfirmed(state);
      persist(state);
      state.view.render(state);
      // Drafts that were restored together with a removed command wait for the person, as that one's does.
      const isRestored = write.state === "removed" && state.opening;
      if (write.state !== "waiting" && !isRestored) sendNext();
      heard();
    };
    followWrite(host, key, hear, life.signal);
  });
}
