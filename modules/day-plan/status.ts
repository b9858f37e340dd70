// Says whether what is on screen is saved, and keeps saying so between paints.
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { paint, paintText } from "../../lib/dom/paint";
import { type ApprovalView, approvalOf } from "./approval";
import { editingField, fieldOf, rowElement } from "./editing";
import { isSavedPlan, planWriteReady } from "./saved-copy";
import { type DayPlanEditorState, editable, isCurrent, isSameActor } from "./state";

export interface SaveLabel {
  state: "error" | "waiting" | "saving" | "empty" | "saved";
  text: string;
}

const APPROVAL_HINT =
  "Одобряет регионал своего города, регдир или главный администратор. Изменение суммы или состава снимает одобрение.";
const ROW_NAVIGATION = "[data-dp-select-row], [data-dp-next-row], [data-dp-finish-row], [data-dp-roster-back]";

export function saveLabel(state: DayPlanEditorState, key: string): SaveLabel {
  const { plan, pending } = state;
  if (state.failure?.id === key || state.errors.has(key))
    return { state: "error", text: state.conflict ? "Конфликт версий" : "Исправить" };
  if (pending?.id === key && pending.queued) return { state: "waiting", text: "Ожидает подключения" };
  if (pending?.id === key && state.running) return { state: "saving", text: "Сохраняю…" };
  if (state.drafts.has(key)) return { state: "waiting", text: "Ожидает сохранения" };
  if (key === "city" && !plan?.cityPlan.defined) return { state: "empty", text: "Не задан" };
  if (isSavedPlan(plan)) return { state: "waiting", text: "Сохранённая строка · офлайн" };
  return { state: "saved", text: "Сохранено" };
}

export function footerStatus(state: DayPlanEditorState): SaveLabel {
  const { failure, running } = state;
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
  const view = approvalOf(plan, {
    isDirty,
    hasFailure,
    isStale: state.approvalReadStale,
    isDenied: state.accessDenied,
    isBeingChanged: pending?.body.command === "set_regional_approval" && !hasFailure,
  });
  const isBusy = Boolean(state.running || pending) || state.composing;
  const mayApprove = editable(state) && plan.capabilities.canApprove && isSameActor(state);
  return { ...view, enabled: view.isCurrent && mayApprove && !isDirty && !isBusy && !hasFailure };
}

// These are drawn empty. `syncStatus` fills them, also while a focused field holds the paint back.

export function saveLabelHtml(key: string): Html {
  return html`<span class="dp-save" data-dp-save-state="${key}"></span>`;
}

export function footerStatusHtml(): Html {
  return html`<span class="dp-status" data-dp-status role="status"></span>`;
}

export function approvalHtml(): Html {
  return html`<div class="dp-approval" data-dp-approval>
    <label>
      <input type="checkbox" name="regionalApproval" aria-describedby="dayPlanApprovalStatus" />
      <span>Одобрено регионалом</span>
    </label>
    <span id="dayPlanApprovalStatus" class="dp-approval-status" role="status"></span>
  </div>`;
}

function labelIcon({ state }: SaveLabel): Html {
  if (state === "saved") return icon("check");
  return state === "error" ? icon("cloud-off") : icon("clock");
}

function syncApproval(state: DayPlanEditorState): void {
  const place = state.dialog.querySelector<HTMLElement>("[data-dp-approval]");
  const box = place?.querySelector("input");
  const view = editorApproval(state);
  if (!place || !box || !view) return;
  box.checked = view.approved;
  box.disabled = !view.enabled;
  place.dataset.approved = String(view.approved);
  place.title = view.attribution || APPROVAL_HINT;
  paintText(place.querySelector("[role=status]"), view.label);
}

function syncSaveButton(state: DayPlanEditorState): void {
  const button = state.dialog.querySelector<HTMLButtonElement>("[data-dp-save]");
  if (!button || !state.plan) return;
  const { failure, running, drafts } = state;
  button.hidden = !failure;
  button.disabled = !planWriteReady(state.plan) || Boolean(running) || !(drafts.size || failure);
  const idle = drafts.size ? "Сохранить план" : "План сохранён";
  paintText(button, running ? "Сохраняю…" : failure ? "Повторить сохранение" : idle);
}

/** The field that the shown failure names. */
export function failedField(state: DayPlanEditorState) {
  const { failure, dialog } = state;
  if (!failure?.inputName) return null;
  const isOfRow = failure.id !== "city" && failure.id !== "summary";
  return fieldOf(isOfRow ? rowElement(state, failure.id) : dialog, failure.inputName);
}

export function syncStatus(state: DayPlanEditorState): void {
  if (!isCurrent(state) || !state.plan) return;
  const { dialog } = state;
  syncApproval(state);
  for (const place of dialog.querySelectorAll<HTMLElement>("[data-dp-save-state]")) {
    const label = saveLabel(state, place.dataset.dpSaveState ?? "");
    if (paint(place, html`${label.state === "saved" && labelIcon(label)}<span>${label.text}</span>`))
      place.dataset.state = label.state;
  }
  const footer = dialog.querySelector<HTMLElement>("[data-dp-status]");
  const status = footerStatus(state);
  if (footer && paint(footer, html`${labelIcon(status)}<span>${status.text}</span>`))
    footer.dataset.state = status.state;
  syncSaveButton(state);
  for (const button of dialog.querySelectorAll(ROW_NAVIGATION))
    button.toggleAttribute("disabled", state.mobileNavigating);
  dialog.querySelector("[data-dp-failure]")?.toggleAttribute("hidden", !state.failure);
  failedField(state)?.setAttribute("aria-invalid", "true");
  state.view.syncFieldNavigation(state);
}
