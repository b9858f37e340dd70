/*
 * Asks the server what a replacement on a row would look like and keeps the answer in the shared
 * `state.replacement` object. A new sequence number marks each request, and an answer is merged
 * only while that object, number, plan and actor still hold. The state is persisted and rendered
 * when loading begins and again when the answer is merged.
 */
import type { ReplacementPreview } from "../../../contracts/day-plan";
import { isRecord } from "../../../lib/parse";
import { SAVE_FIRST } from "../autosave";
import { failureText, PLAN_PATH, request } from "../reads";
import { commandBody } from "../send";
import { type DayPlanEditorState, isCurrent, isSameActor, rowOf } from "../state";
import { persist } from "../stored";
import { integer } from "../values";
import { render } from "./render";

function isPreview(value: unknown): value is ReplacementPreview {
  return isRecord(value) && isRecord(value.person);
}

/** It changes nothing on the server, so it never waits in the outbox, and the plan in its reply is not taken. */
async function askForPreview(
  state: DayPlanEditorState,
  rowId: string,
  employeeId: string,
): Promise<ReplacementPreview> {
  const payload = { rowId, expectedRowRevision: integer(rowOf(state, rowId)?.revision), employeeId };
  const body = JSON.stringify(commandBody(state, "preview_replacement", payload));
  const headers = { "Content-Type": "application/json" };
  const { preview } = await request(state.host, PLAN_PATH, { method: "POST", headers, body });
  // `state.plan` is read after the await, so a reply is also rejected when the plan here moved to
  // another revision meanwhile.
  if (isPreview(preview) && preview.planRevision === state.plan?.header.revision) return preview;
  throw new Error("План изменился. Выберите сотрудника заново.");
}

export async function previewReplacement(state: DayPlanEditorState, employeeId: string): Promise<void> {
  const { replacement } = state;
  if (!replacement || !state.options.actorKey || !isSameActor(state) || !isCurrent(state)) return;
  if (state.drafts.size) {
    replacement.error = SAVE_FIRST;
    render(state);
    return;
  }
  const sequence = replacement.sequence + 1;
  // An amount belongs to the person it was typed for; asking again about the same one keeps it.
  if (replacement.employeeId !== employeeId) replacement.amount = "";
  Object.assign(replacement, { employeeId, sequence, loading: true, preview: null, error: "" });
  persist(state);
  render(state);

  const answer = await askForPreview(state, replacement.rowId, employeeId).then(
    (preview) => ({ preview }),
    (error: unknown) => ({ error: failureText(error) }),
  );
  // Pick A as 1, then B as 2: A's late answer finds 2 and is dropped, leaving B's loading flag
  // alone.
  const isLatest = state.replacement === replacement && replacement.sequence === sequence;
  if (!isLatest || !isCurrent(state) || !isSameActor(state)) return;
  Object.assign(replacement, answer, { loading: false });
  persist(state);
  render(state);
}
