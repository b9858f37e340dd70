// The live refresh reads an idle editor's plan again. It never replaces what a person is working on.
import type { DayPlanRefresh } from "../../../contracts/day-plan";
import { adopt } from "../drafts";
import { editingField } from "../editing";
import { isDenial, readPlan } from "../reads";
import { editorOwner } from "../send";
import { type DayPlanEditorState, editable } from "../state";

/**
 * Reads an idle editor's plan in the background and paints it, provided the editor is still owned,
 * shows the same plan object and has started no newer read. The symbol stored here marks the
 * newest read: when two overlap, the earlier one finds another symbol and drops its answer.
 */
const newestReads = new WeakMap<DayPlanEditorState, symbol>();

export function isIdle(state: DayPlanEditorState): boolean {
  return !editingField(state) && !state.composing && !state.running && !state.pending && !state.drafts.size;
}

export async function refreshEditor(state: DayPlanEditorState, { city, canContinue }: DayPlanRefresh): Promise<void> {
  const shown = state.plan;
  if (state.opening || !isIdle(state) || (city && city !== state.options.city)) return;
  const own = Symbol();
  newestReads.set(state, own);
  const isOwned = editorOwner(state);
  const stillCounts = () =>
    isOwned() && canContinue?.() !== false && newestReads.get(state) === own && state.plan === shown;
  try {
    const plan = await readPlan(state.host, state.options);
    // Work begun during the read blocks the new plan only while that plan is still editable;
    // otherwise it is adopted all the same.
    if (!stillCounts() || (!isIdle(state) && editable(state, plan))) return;
    adopt(state, plan);
  } catch (error) {
    if (!stillCounts() || !isIdle(state)) return;
    state.approvalReadStale = true;
    state.accessDenied ||= isDenial(error);
  }
  state.view.render(state);
}
