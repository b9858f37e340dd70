import type { WorkdayRow } from "../../../contracts/workday";
import { closest } from "../../../lib/dom/dom";
import { isControl } from "../../../lib/dom/patch-fields";
import { clampTime24, formatTime24Live } from "../row-codec/time-text";

export type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** One event of one field of a shift's card. */
export interface FieldEdit {
  card: HTMLElement;
  row: WorkdayRow;
  control: Control;
  /** The person has finished with the field; false for a keystroke. */
  committed: boolean;
}

export function cardAndRow(event: Event, rows: readonly WorkdayRow[]): Pick<FieldEdit, "card" | "row"> | undefined {
  const card = closest(event, "[data-row-id]");
  const row = rows.find((candidate) => candidate.id === card?.dataset.rowId);
  return card && row ? { card, row } : undefined;
}

/** Assigning even the same text would throw the caret to the end. */
export function setValue(control: Control, value: string): void {
  if (control.value !== value) control.value = value;
}

export function showInCard(card: HTMLElement | null, field: keyof WorkdayRow, value: string): void {
  for (const control of card?.querySelectorAll(`[data-field="${field}"]`) ?? []) {
    if (isControl(control)) setValue(control, value);
  }
}

export function tidyTime({ control, committed }: FieldEdit): void {
  setValue(control, committed ? clampTime24(control.value) : formatTime24Live(control.value));
}

/** Takes back what was typed into a field that may not change. */
export function putBack({ row, control }: FieldEdit): void {
  const { field = "", routeField, routeIndex } = control.dataset;
  const point = row.routePoints[Number(routeIndex)];
  const held = routeField ? point?.[routeField === "time" ? "starts_at" : "location_name"] : Reflect.get(row, field);
  if (control instanceof HTMLInputElement && control.type === "checkbox") control.checked = held === true;
  else setValue(control, String(held ?? ""));
}
