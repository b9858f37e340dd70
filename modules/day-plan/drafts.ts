// A draft's life: born on the plan that was on screen, moved on by the person's own commands, gone once confirmed.
import type { DayPlan, DayPlanBaseline, DayPlanRosterRow } from "../../contracts/day-plan";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { globals } from "../../lib/globals";
import { rowElement } from "./editing";
import {
  additionKey,
  type Baseline,
  type DayPlanDraft,
  type DayPlanEditorState,
  type DayPlanPending,
  isAddition,
} from "./state";
import { textsOf } from "./texts-of";
import { cityRevision, isActiveRow } from "./values";

export function baselineOf(plan: DayPlan): Baseline {
  return { offlineCurrent: plan.offlineCurrent ?? null, offlineActor: plan.offlineOperations?.actor ?? null };
}

/** What the person has seen of the draft's own record, with the revision that guards it. The comment has none. */
export function ownRevision(
  plan: DayPlan,
  id: string,
): Pick<DayPlanDraft, "rowRevision" | "businessDayRevision" | "shown"> {
  const shown = textsOf(plan, id);
  if (id === "city") return { shown, businessDayRevision: cityRevision(plan) };
  const row = plan.roster.find((each) => each.id === id);
  return row ? { shown, rowRevision: row.revision } : { shown };
}

export function draftFor(state: DayPlanEditorState, plan: DayPlan, id: string): DayPlanDraft {
  const draft = state.drafts.get(id) ?? { values: {}, ...ownRevision(plan, id), ...baselineOf(plan) };
  state.drafts.set(id, draft);
  return draft;
}

function addedRowIn(plan: DayPlan, id: string): DayPlanRosterRow | undefined {
  return plan.roster.findLast(({ person }) => additionKey(person.employeeId) === id);
}

export function dropDraft(state: DayPlanEditorState, id: string): void {
  state.drafts.delete(id);
  state.errors.delete(id);
}

/** A draft that waits for a correction stays in view, whatever became of the others. */
export function showFirstError(state: DayPlanEditorState): void {
  const errors = [...state.errors.values()];
  state.failure = errors.find((error) => error === state.failure) ?? errors[0] ?? null;
}

/** Pressed, not typed: one that the server refuses has no field in which it could be corrected. */
export function isPress({ body }: DayPlanPending): boolean {
  return body.command === "upsert_row" || body.command === "set_outcome";
}

/** Refused for good. Whoever can't be added needs no hours either. */
export function dropPress(state: DayPlanEditorState, pending: DayPlanPending): void {
  if (isAddition(pending.id)) dropDraft(state, pending.id);
  else dropSent(state, pending);
}

/** Only what is still as it was sent goes: whatever was typed meanwhile is sent next. */
function dropSent(state: DayPlanEditorState, { id, draft: sent }: DayPlanPending): void {
  const draft = state.drafts.get(id);
  if (!draft) return;
  for (const [name, text] of Object.entries(sent?.values ?? {}))
    if (draft.values[name] === text) delete draft.values[name];
  if (!Object.keys(draft.values).length) dropDraft(state, id);
}

/** Their row keeps its place, and whoever is typing in it. */
function renameRow(state: DayPlanEditorState, id: string, rowId: string): void {
  const form = rowElement(state, id);
  if (form) Object.assign(form.dataset, { key: rowId, dpRow: rowId });
  if (state.mobileRow === id) state.mobileRow = rowId;
  if (state.comments.delete(id)) state.comments.add(rowId);
  if (state.pointPicker?.id === id) state.pointPicker.id = rowId;
}

/** Somebody new has got their row: what was typed while they were on their way belongs to it. */
function moveToRow(
  state: DayPlanEditorState,
  plan: DayPlan,
  id: string,
  seen: Pick<DayPlanDraft, "shown" | "rowRevision"> = {},
): void {
  const { values: { employeeId, employeeName, ...typed } = {}, autoEnd } = state.drafts.get(id) ?? {};
  const row = addedRowIn(plan, id);
  dropDraft(state, id);
  if (!row) return;
  renameRow(state, id, row.id);
  if (!Object.keys(typed).length) return;
  const draft = draftFor(state, plan, row.id);
  Object.assign(draft, { autoEnd, values: { ...draft.values, ...typed }, ...seen });
}

export function acknowledge(state: DayPlanEditorState, plan: DayPlan, pending: DayPlanPending): void {
  const { id, body } = pending;
  const takesRowAway = body.command === "delete_row" || body.command === "replace_row";
  if (takesRowAway && "rowId" in body.payload) dropDraft(state, body.payload.rowId);
  dropSent(state, pending);
  if (isAddition(id)) moveToRow(state, plan, id);
  else Object.assign(state.drafts.get(id) ?? {}, ownRevision(plan, id));
}

/** The person's own command led from one baseline to the other, so their drafts are not in conflict with it. */
export function moveBaseline(state: DayPlanEditorState, from: DayPlanBaseline | null, to: DayPlanBaseline): void {
  for (const draft of state.drafts.values())
    if (isCanonicallyEqual(draft.offlineCurrent, from)) draft.offlineCurrent = to;
}

/**
 * Takes a plan that may also hold other people's changes. Rows and the city's target keep their own revisions, so
 * the server still refuses to overwrite those; the comment follows only while nobody has touched it.
 */
export function adoptWithDrafts(state: DayPlanEditorState, fresh: DayPlan): void {
  const shown = state.plan;
  for (const [id, draft] of state.drafts) {
    const isSameComment =
      isCanonicallyEqual(draft.offlineCurrent, shown?.offlineCurrent ?? null) &&
      shown?.header.summaryNote === fresh.header.summaryNote;
    if (id !== "summary" || isSameComment) draft.offlineCurrent = fresh.offlineCurrent ?? null;
    const row = id !== state.pending?.id && addedRowIn(fresh, id);
    // A colleague has added the same person. Nobody here has seen that row, so the server asks about what stands in it.
    if (row && isActiveRow(row)) moveToRow(state, fresh, id, { shown: {}, rowRevision: 0 });
  }
  adopt(state, fresh);
}

export function adopt(state: DayPlanEditorState, plan: DayPlan): void {
  state.plan = plan;
  state.approvalReadStale = false;
  globals.showDayPlanInWidgets?.(state.options, plan);
}
