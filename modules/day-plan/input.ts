// A key becomes a draft. The editor is never rebuilt for it.
import { parseTimeInput } from "../../lib/domain/typed-time";
import { schedule } from "./autosave";
import { draftFor, showFirstError } from "./drafts";
import { draftKeyOf, type PlanField } from "./editing";
import { type DayPlanDraft, type DayPlanEditorState, editable, rowOf } from "./state";
import { defaultPlanEnd } from "./values";

/** The end follows the start by five hours until somebody has set it by hand. Called before the start is stored. */
function followStart(state: DayPlanEditorState, id: string, draft: DayPlanDraft, typedStart: string): void {
  const row = rowOf(state, id);
  const start = draft.values.plannedStartLocal ?? row?.plannedStartLocal ?? "";
  const end = draft.values.plannedEndLocal ?? row?.plannedEndLocal ?? "";
  if (!(draft.autoEnd ?? (!end || parseTimeInput(end) === defaultPlanEnd(start)))) return;
  draft.autoEnd = true;
  const nextEnd = defaultPlanEnd(typedStart);
  if (nextEnd) draft.values.plannedEndLocal = nextEnd;
}

/** Stores one value of a row, the city's form or the comment, and takes back what was said against that draft. */
export function editDraft(state: DayPlanEditorState, id: string, name: string, text: string): void {
  if (!state.plan) return;
  const draft = draftFor(state, state.plan, id);
  if (name === "plannedStartLocal") followStart(state, id, draft, text);
  if (name === "plannedEndLocal") draft.autoEnd = false;
  if (name === "teamPlan" || name === "pdPlan") delete draft.values.cityPlan;
  draft.values[name] = text;
  // Whatever is changed after the press takes the approval back.
  if (id !== "summary") state.approvalAsked = null;

  state.errors.delete(id);
  // A conflict, and a command without an answer, are not mended by typing.
  const isAboutCommand = state.conflict || (state.pending?.id === id && !state.failure?.inputName);
  if (state.failure?.id === id && !isAboutCommand) showFirstError(state);
}

export function input(state: DayPlanEditorState, field: PlanField): void {
  const id = draftKeyOf(field);
  if (!id || !field.name || !editable(state)) return;
  editDraft(state, id, field.name, field.value);
  schedule(state);
}
