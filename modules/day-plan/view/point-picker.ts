import { schedule } from "../autosave";
import { fieldOf, rowElement } from "../editing";
import { input } from "../input";
import { type DayPlanEditorState, mobile } from "../state";
import { syncStatus } from "./render";

export function closePointList(state: DayPlanEditorState): void {
  state.pointPicker = null;
  syncStatus(state);
}

/** The name goes in as if it had been typed, and is saved at once. */
export function choosePoint(state: DayPlanEditorState, rowId: string, name: string): void {
  const row = rowElement(state, rowId);
  const field = fieldOf(row, "locationName");
  if (!field) return;
  field.value = name;
  input(state, field);
  closePointList(state);
  schedule(state, 0);
  // On a phone a field would bring up the keyboard.
  const next = mobile() ? row?.querySelector<HTMLElement>("[data-dp-point-toggle]") : fieldOf(row, "minimumTarget");
  next?.focus({ preventScroll: true });
}
