// Whether a person's hands are in the editor.
import { isControl } from "../../lib/dom/patch-fields";
import { type DayPlanEditorState, isCurrent } from "./state";

export type PlanField = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** While there is one, the editor is not rebuilt. */
export function editingField({ dialog }: Pick<DayPlanEditorState, "dialog">): PlanField | null {
  const field = document.activeElement;
  return isControl(field) && dialog.contains(field) && field.name !== "regionalApproval" ? field : null;
}

/** The key of the draft that a field writes to: its row's id, "city" or "summary". */
export function draftKeyOf(field: Element): string | undefined {
  if (field.closest("[data-dp-summary-form]")) return "summary";
  if (field.closest("[data-dp-city-form]")) return "city";
  return field.closest<HTMLElement>("[data-dp-row]")?.dataset.dpRow;
}

export function rowElement({ dialog }: DayPlanEditorState, id: string): HTMLElement | null {
  return dialog.querySelector(`[data-dp-row="${CSS.escape(id)}"]`);
}

export function fieldOf(scope: Element | null | undefined, name: string): PlanField | null {
  return scope?.querySelector<PlanField>(`[name="${CSS.escape(name)}"]`) ?? null;
}

/** As after a Tab: what is typed next takes the old text's place, and does not land before it. */
export function enterField(field: PlanField | null, preventScroll = true): void {
  field?.focus({ preventScroll });
  if (field instanceof HTMLInputElement) field.select();
}

/** Paints what was held back, once the focus has found its next place and the pointer is up. */
export function settleEditing(state: DayPlanEditorState): void {
  clearTimeout(state.renderTimer);
  state.renderTimer = setTimeout(() => {
    if (!isCurrent(state) || state.pointerActive || state.composing) return;
    if (state.deferredRender && !editingField(state)) state.view.render(state);
    state.view.syncViewport(state);
  });
}
