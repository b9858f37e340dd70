// The editor's keyboard. The first rule that takes a key decides; Tab keeps its ordinary meaning.
import { editingField, enterField, fieldOf } from "../editing";
import { type DayPlanEditorState, editable, mobile, pointOptions } from "../state";
import { fieldPlace } from "../view/field-order";
import { moveField } from "../view/narrow";
import { choosePoint, closePointList } from "../view/point-picker";
import { closeAddPanel, showDatePicker } from "./clicks";

/** By field, the button that Enter presses. */
const ENTER_PRESSES: Readonly<Record<string, string>> = {
  replacementSearch: "[data-dp-replacement-person]",
  replacementAmount: "[data-dp-replace-confirm]",
  replacementReason: "[data-dp-replace-confirm]",
  employeeSearch: "[data-dp-add]",
};

/** Escape closes what is open inside the editor before it closes the editor. */
function closeInnermost(state: DayPlanEditorState): boolean {
  // One Escape closes one thing, in this order: the add panel, the delete prompt, the close
  // prompt, the point list.
  if (state.addOpen) closeAddPanel(state);
  else if (state.deletePrompt || state.closePrompt) {
    // Leaving the field runs the focusout listener at once, so its autosave is scheduled before
    // the prompt goes.
    editingField(state)?.blur();
    if (state.deletePrompt) state.deletePrompt = "";
    else state.closePrompt = false;
    state.view.render(state);
  } else if (state.pointPicker) closePointList(state);
  else return false;
  return true;
}

/**
 * Answers whether the key was used up. Enter with no point highlighted answers false, and takeKey
 * then goes on to the field below.
 */
function steerPointList(state: DayPlanEditorState, row: HTMLElement, key: string): boolean {
  const id = row.dataset.dpRow ?? "";
  const open = state.pointPicker?.id === id ? state.pointPicker : undefined;
  if (key === "Enter") {
    const name = open && pointOptions(state)[open.index];
    if (name) choosePoint(state, id, name);
    return Boolean(name);
  }
  if (key !== "ArrowDown" && key !== "ArrowUp") return false;
  const picker = open ?? { id, query: "", index: -1 };
  // pointOptions sees nothing but the state, so a new picker has to be there before its options
  // are counted.
  state.pointPicker = picker;
  const { length } = pointOptions(state);
  // An empty list keeps its index, as a remainder by zero would be NaN. With four points ArrowDown
  // goes from -1 to 0 and from 3 back to 0; ArrowUp goes from -1 or 0 to 3.
  if (length)
    picker.index =
      key === "ArrowDown" ? (picker.index + 1) % length : (Math.max(picker.index, 0) + length - 1) % length;
  state.view.syncStatus(state);
  row.querySelectorAll("[data-dp-point-pick]")[picker.index]?.scrollIntoView({ block: "nearest" });
  return true;
}

/** Down the column, as in a table; on a phone, on to the next field. */
function goOn(state: DayPlanEditorState, field: HTMLInputElement, row: HTMLElement | null): boolean {
  const place = mobile() && fieldPlace(state);
  if (place) {
    // A step of 0 stays on the last field when it belongs to no row.
    moveField(state, place.isLast && !place.isOfRow ? 0 : 1);
    return true;
  }
  if (!row) return false;
  const rows = [...state.dialog.querySelectorAll("[data-dp-row]")];
  const below = rows.slice(rows.indexOf(row) + 1).map((each) => fieldOf(each, field.name));
  // Disabled fields are skipped; below the last usable one the search for a new person comes next.
  enterField(below.find((each) => each && !each.disabled) ?? fieldOf(state.dialog, "employeeSearch"), false);
  return true;
}

function takeKey(state: DayPlanEditorState, { key, target: field }: KeyboardEvent): boolean {
  if (key === "Escape") return closeInnermost(state);
  if (!(field instanceof HTMLInputElement)) return false;
  if (field.name === "planDate") return (key === "Enter" || key === " ") && showDatePicker(field);
  const row = field.closest<HTMLElement>("[data-dp-row]");
  if (row && field.name === "locationName" && editable(state) && steerPointList(state, row, key)) return true;
  if (key !== "Enter") return false;
  const button = ENTER_PRESSES[field.name];
  if (!button) return goOn(state, field, row);
  // Presses the first match, so in a search that is the first person offered. Without a button the
  // key still counts as taken.
  state.dialog.querySelector<HTMLElement>(button)?.click();
  return true;
}

/**
 * Enter or Escape during a composition belongs to the input method. A key that no rule takes keeps
 * its ordinary effect in the browser.
 */
export function keydown(state: DayPlanEditorState, event: KeyboardEvent): void {
  if (!event.isComposing && !state.composing && !state.opening && takeKey(state, event)) event.preventDefault();
}
