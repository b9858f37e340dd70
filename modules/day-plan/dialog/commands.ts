// What the editor's buttons ask of the server: people, replacement, recalculation and approval.
import type { DayPlanPayloads } from "../../../contracts/day-plan";
import { action, flush, SAVE_FIRST, schedule } from "../autosave";
import { showAddedPerson } from "../confirmed";
import { draftFor, dropDraft } from "../drafts";
import { editDraft } from "../input";
import { additionKey, type DayPlanEditorState, isAddition, pdCountValue, rowOf } from "../state";
import { editorApproval } from "../status";
import { persist } from "../stored";
import { cityRevision, major, parseMoneyInput } from "../values";
import { compositionPreview } from "../view/city-values";
import { replacementAllowed } from "../view/row-values";

/**
 * Answers undefined so that a caller can warn and leave in one return. The paint comes first,
 * because the warning may not be in the dialog until then.
 */
export function warn(state: DayPlanEditorState, text: string): undefined {
  state.cardError = text;
  state.view.render(state);
  state.dialog.querySelector("[data-dp-warning]")?.scrollIntoView({ block: "nearest" });
}

/** Paints and then leads the focus to a control of the new picture. */
export function renderAndFocus(state: DayPlanEditorState, selector: string, preventScroll = false): void {
  state.view.render(state);
  state.dialog.querySelector<HTMLElement>(selector)?.focus({ preventScroll });
}

export function addEmployee(state: DayPlanEditorState, employeeId: string): void {
  const person = state.directory?.people.find(({ id }) => id === employeeId);
  if (!state.plan || !person) return;
  // The draft's key is made from the employee id, so adding the same person twice addresses one
  // key and not two separate rows.
  const { values } = draftFor(state, state.plan, additionKey(employeeId));
  Object.assign(values, { employeeId, employeeName: person.name });
  schedule(state, 0);
  state.view.render(state);
  // There is no answer to wait for.
  if (!navigator.onLine) showAddedPerson(state, employeeId);
}

/**
 * Works only while the delete question is open for this very row; a press that belongs to an
 * earlier question does nothing.
 */
export async function removeRow(state: DayPlanEditorState, rowId: string): Promise<void> {
  if (state.deletePrompt !== rowId) return;
  // An addition that is not being sent exists only as a draft, so dropping the draft removes it
  // without a command. Once its command is pending, the removal has to go through the server like
  // any other row's.
  if (isAddition(rowId) && state.pending?.id !== rowId) {
    dropDraft(state, rowId);
    state.deletePrompt = "";
    persist(state);
    return state.view.render(state);
  }
  // Handed over as a function, so the row and its revision are read when action calls it and not
  // at the press. A row that has gone by then gives undefined.
  const payload = () => {
    const row = rowOf(state, rowId);
    return row && { rowId, expectedRowRevision: row.revision };
  };
  await action(state, "delete_row", payload, rowId);
}

/** An empty outcome expects the person again. */
export function settleRow(
  state: DayPlanEditorState,
  rowId: string,
  outcome: DayPlanPayloads["set_outcome"]["outcome"],
): void {
  // Unlike a removal, an outcome travels as a draft: it is recorded first, then painted, then
  // scheduled without delay.
  editDraft(state, rowId, "outcome", outcome);
  state.view.render(state);
  schedule(state, 0);
}

export function takeHistoryHint(state: DayPlanEditorState, rowId: string): void {
  const average = rowOf(state, rowId)?.historicalHint.averageMinor ?? null;
  // Tested against null and not for truth, so an average of 0 is still taken over as a target.
  if (average === null) return;
  editDraft(state, rowId, "minimumTarget", major(average));
  state.view.render(state);
  schedule(state, 0);
}

/**
 * Unsaved drafts must go first, and a replacement open on another row has to be finished or
 * cancelled. Starting again on the same row passes both checks and begins with blank fields. The
 * new state is stored before the paint.
 */
export function startReplacement(state: DayPlanEditorState, rowId: string): undefined {
  const row = rowOf(state, rowId);
  if (state.drafts.size) return warn(state, SAVE_FIRST);
  if (state.replacement && state.replacement.rowId !== rowId)
    return warn(state, "Сначала завершите или отмените открытую замену.");
  if (!row || !replacementAllowed(row)) return;
  const blank = { query: "", amount: "", reason: "", employeeId: "", error: "" };
  state.replacement = { ...blank, rowId, sequence: 0, loading: false, preview: null };
  persist(state);
  renderAndFocus(state, "[name=replacementSearch]");
}

export function cancelReplacement(state: DayPlanEditorState): void {
  // Once a command is pending the replacement stays, since it may be the one being sent;
  // finishCommand clears it when the server confirms.
  if (state.pending) return;
  state.replacement = null;
  state.cardError = "";
  persist(state);
  state.view.render(state);
}

/**
 * Fills in the amount as form text and sends nothing; confirmReplacement parses it like a typed
 * sum.
 */
export function takeReplacementHint(state: DayPlanEditorState): void {
  const { replacement } = state;
  if (!replacement?.preview) return;
  replacement.amount = major(replacement.preview.historicalHint.averageMinor);
  persist(state);
  state.view.render(state);
}

/**
 * Shows one error at a time, in the order amount, reason, revision. Only a null amount is refused,
 * so a parsed 0 passes.
 */
export async function confirmReplacement(state: DayPlanEditorState): Promise<void> {
  const { replacement } = state;
  const preview = replacement?.preview;
  if (!replacement || !preview || state.drafts.size) return;
  const { rowId, employeeId } = replacement;
  const minimumTargetMinor = parseMoneyInput(replacement.amount);
  const reason = replacement.reason.trim();
  if (minimumTargetMinor === null) replacement.error = "Укажите личный план нового сотрудника";
  else if (!reason) replacement.error = "Укажите причину замены";
  else if (preview.planRevision !== state.plan?.header.revision) {
    replacement.error = "План изменился. Выберите сотрудника заново, чтобы проверить замену.";
    // A preview made at revision 7 does not hold for a plan at revision 8. With it dropped,
    // another press on confirm stops at the first check until a person has been chosen again.
    replacement.preview = null;
  } else {
    replacement.error = "";
    // The row revision is the one the preview was made from, so the command names the row as the
    // person saw it.
    const payload = { rowId, expectedRowRevision: preview.rowRevision, employeeId, minimumTargetMinor, reason };
    return action(state, "replace_row", () => payload, "replacement");
  }
  state.view.render(state);
}

/**
 * Only prepares the question. The count and the plan revision are kept with the sums, so that
 * confirmCalculation can tell whether they still describe the plan.
 */
export function previewCalculation(state: DayPlanEditorState): undefined {
  if (state.drafts.size) return warn(state, SAVE_FIRST);
  const composition = compositionPreview(state);
  const pdCount = pdCountValue(state);
  if (!composition || pdCount === null || !state.plan)
    return warn(state, "Для ожидаемых ПД задайте суммы вручную или добавьте людей в состав. Пересчёт не выполнен.");
  state.cardError = "";
  state.calculationConfirm = { ...composition, pdCount, planRevision: state.plan.header.revision };
  renderAndFocus(state, "[data-dp-calculate-confirm]");
}

export async function confirmCalculation(state: DayPlanEditorState): Promise<void> {
  const preview = state.calculationConfirm;
  if (!preview || state.drafts.size) return;
  const { pdCount } = preview;
  // Checked when action calls it, as the plan may have moved on by then. If the preview counted 3
  // and the plan now gives 4, the question is withdrawn, the person is told to calculate again,
  // and no payload is returned.
  const payload = () => {
    const { plan } = state;
    if (plan?.header.revision === preview.planRevision && pdCountValue(state) === pdCount)
      return { mode: "calculate" as const, pdCount, expectedBusinessDayRevision: cityRevision(plan) };
    state.calculationConfirm = null;
    state.cardError = "Состав изменился. Нажмите «Рассчитать по составу» ещё раз.";
    return undefined;
  };
  await action(state, "set_plan_components", payload, "city");
}

/** The box goes back at once: only the acknowledged plan ticks it. */
export async function changeApproval(state: DayPlanEditorState, box: HTMLInputElement): Promise<void> {
  // By the time of the change event the browser has already flipped the box, so the wish is read
  // before the box is put back. It is then kept in approvalAsked and shown by syncStatus while
  // flush runs. If approval is not enabled, the wish is not recorded.
  const approved = box.checked;
  box.checked = box.defaultChecked;
  if (!editorApproval(state)?.enabled) return state.view.syncStatus(state);
  state.approvalAsked = approved;
  state.view.syncStatus(state);
  await flush(state);
}
