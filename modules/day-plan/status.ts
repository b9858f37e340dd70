// Says whether what is on screen is saved.
import { type ApprovalView, approvalOf } from "./approval";
import { editingField } from "./editing";
import { isSavedPlan } from "./saved-copy";
import { type DayPlanEditorState, editable, isSameActor } from "./state";

interface SaveLabel {
  state: "error" | "waiting" | "saving" | "empty" | "saved";
  text: string;
}

/**
 * The first match wins, so the order is the rule: a draft whose command is on its way reads as
 * saving, and one that failed asks for correction before either. A key with no command, failure or
 * draft falls through to what the plan itself says.
 */
export function saveLabel(state: DayPlanEditorState, key: string): SaveLabel {
  const { plan, pending } = state;
  // A restored command comes with a notice, but there is nothing in it to correct.
  if (pending?.id === key && pending.queued && !state.errors.has(key))
    return { state: "waiting", text: "Ожидает подключения" };
  // A queued command gets here only if its key is also in `errors`; a mere `failure` on it was
  // already answered as waiting.
  if (state.failure?.id === key || state.errors.has(key))
    return { state: "error", text: state.conflict ? "Конфликт версий" : "Исправить" };
  if (pending?.id === key && state.running) return { state: "saving", text: "Сохраняю…" };
  if (state.drafts.has(key)) return { state: "waiting", text: "Ожидает сохранения" };
  // Checked after the drafts, so a first plan that is typed but not sent reads as waiting, not as
  // unset.
  if (key === "city" && !plan?.cityPlan.defined) return { state: "empty", text: "Не задан" };
  if (isSavedPlan(plan)) return { state: "waiting", text: "Сохранённая строка · офлайн" };
  return { state: "saved", text: "Сохранено" };
}

export function footerStatus(state: DayPlanEditorState): SaveLabel {
  const { failure, running } = state;
  // The exact message shows only while `editingField` finds a field; otherwise the general wording
  // below stands, unless a queued command comes first.
  if (failure && editingField(state)) return { state: "error", text: failure.message };
  if (state.replacement && !failure && !running && !state.pending)
    return { state: "waiting", text: "Замена подготовлена, но ещё не подтверждена" };
  if (state.pending?.queued) return { state: "waiting", text: "Изменение в очереди · ожидает подтверждения сервера" };
  if (failure) return { state: "error", text: "Есть неподтверждённые изменения" };
  if (running) return { state: "saving", text: "Сохраняю изменения…" };
  if (state.drafts.size) return { state: "waiting", text: "Изменения ожидают сохранения" };
  if (isSavedPlan(state.plan)) return { state: "waiting", text: "Офлайн · сохранённый план" };
  return { state: "saved", text: "Изменения сохранены" };
}

export function editorApproval(state: DayPlanEditorState): (ApprovalView & { enabled: boolean }) | undefined {
  const { plan, pending } = state;
  if (!plan) return undefined;
  const isDirty = Boolean(state.drafts.size || state.replacement || state.calculationConfirm);
  const hasFailure = Boolean(state.failure) || state.conflict;
  // A press counts from the moment it is asked for until its own command is no longer pending.
  const isPressed = state.approvalAsked !== null || pending?.body.command === "set_regional_approval";
  const view = approvalOf(plan, {
    isDirty,
    hasFailure,
    isStale: state.approvalReadStale,
    isDenied: state.accessDenied,
    isBeingChanged: isPressed && !hasFailure,
  });
  const mayApprove = editable(state) && plan.capabilities.canApprove && isSameActor(state);
  // What is only being saved holds no press up, except without a network: the editor may close long before that is back.
  const isConfirmed = pending && (pending.body.command === "replace_row" || "mode" in pending.body.payload);
  // Once the pending command is the confirmation itself, the replacement or calculation still in
  // the state no longer counts as open work. Unfinished text composition counts regardless.
  const isOpenWork = Boolean(!isConfirmed && (state.replacement || state.calculationConfirm)) || state.composing;
  const isUnsaved = Boolean(state.drafts.size || pending);
  // With one draft and a network this stays false; the same draft offline makes it true.
  const isHeldUp = isPressed || isOpenWork || (isUnsaved && !navigator.onLine);
  return { ...view, enabled: view.isCurrent && mayApprove && !isHeldUp && !hasFailure };
}
