import type { WorkdayRow } from "../../../contracts/workday";
import { closest } from "../../../lib/dom/dom";
import { isControl } from "../../../lib/dom/patch-fields";
import type { WorkdayContext } from "../context";
import { stopsOf } from "../route-stops";
import { clampTime24, formatTime24Live, isImpossibleTime } from "../row-codec/time-text";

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

function heldValue({ row, control }: FieldEdit): unknown {
  const { field = "", routeField, routeStop } = control.dataset;
  const point = stopsOf(row).find(({ id }) => id === routeStop)?.point;
  return routeField ? point?.[routeField === "time" ? "starts_at" : "location_name"] : Reflect.get(row, field);
}

/** What the row held before the typing that is under way: each key changes the row. */
const timesBefore = new WeakMap<Control, string>();

/** Answers what the row takes: never a time that there is not, which the pause before a save would send as one near it. */
export function tidyTime({ host }: WorkdayContext, edit: FieldEdit): string {
  const { control, committed } = edit;
  const before = timesBefore.get(control) ?? String(heldValue(edit) ?? "");
  const isImpossible = isImpossibleTime(control.value);
  if (committed) {
    timesBefore.delete(control);
    if (isImpossible) host.toast(`Времени «${control.value}» не бывает. В поле осталось прежнее.`, "warn");
    setValue(control, isImpossible ? before : clampTime24(control.value));
    return control.value;
  }
  timesBefore.set(control, before);
  setValue(control, formatTime24Live(control.value));
  return isImpossible ? before : control.value;
}

/** Takes back what was typed into a field that may not change. */
export function putBack(edit: FieldEdit): void {
  const { control } = edit;
  const held = heldValue(edit);
  if (control instanceof HTMLInputElement && control.type === "checkbox") control.checked = held === true;
  else setValue(control, String(held ?? ""));
}
