// On a phone the plan is filled in one person at a time, field by field.
import { schedule } from "../autosave";
import { InvalidField, rowChange } from "../draft-command";
import { editingField, enterField, rowElement } from "../editing";
import {
  type DayPlanEditorState,
  isCurrent,
  isSameActor,
  mobile,
  nextMobileRow,
  type PlanFailure,
  pdCountValue,
  rowOf,
} from "../state";
import { parseMoneyInput } from "../values";
import { type FieldPlace, fieldPlace } from "./field-order";
import { render, syncViewport } from "./render";

function mayMove(state: DayPlanEditorState): boolean {
  return isCurrent(state) && isSameActor(state) && !state.composing;
}

function bodyOf({ dialog }: DayPlanEditorState): HTMLElement | null {
  return dialog.querySelector("[data-dp-body]");
}

function focusIn(scope: Element | null, selector: string): void {
  scope?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
}

/** No field takes the focus: the keyboard stays down until one is tapped. */
function arriveOnPhone(state: DayPlanEditorState, previous: string): void {
  bodyOf(state)?.scrollTo({ top: state.mobileRow ? 0 : state.rosterScrollTop });
  if (state.mobileRow) focusIn(state.dialog, "[data-dp-roster-back]");
  else focusIn(rowElement(state, previous), "[data-dp-select-row]");
}

/** An empty id goes back to the roster; with `toggle`, so does the id of the row that is open. */
export function selectMobileRow(state: DayPlanEditorState, id: string, toggle = false): void {
  if (!mayMove(state)) return;
  const row = rowOf(state, id);
  if (id && (!row || (!toggle && row.outcome === "replaced"))) {
    state.cardError = "Состав изменился. Выберите сотрудника из актуального списка.";
    render(state);
    return;
  }
  const previous = state.mobileRow;
  if (!previous) state.rosterScrollTop = bodyOf(state)?.scrollTop ?? 0;
  editingField(state)?.blur();
  state.mobileRow = toggle && previous === id ? "" : id;
  state.pointPicker = null;
  // The press that asked for this is over, whether or not its release has been heard yet.
  state.pointerActive = false;
  render(state);
  if (mobile()) {
    arriveOnPhone(state, previous);
    return;
  }
  const form = rowElement(state, id);
  form?.scrollIntoView({ block: "nearest" });
  focusIn(form, toggle ? "[data-dp-select-row]" : "input:enabled");
}

function cityFault(state: DayPlanEditorState, { name, value }: FieldPlace["field"]): string | false {
  if (name === "pdCount") return pdCountValue(state) === null && "Укажите целое число ПД от 0 до 999";
  return parseMoneyInput(value) === null && "Укажите неотрицательную сумму плана";
}

/** Only the field being left is judged, so that other unfinished ones stay within reach. */
function faultOnLeaving(state: DayPlanEditorState, { field, key }: FieldPlace): PlanFailure | undefined {
  const draft = state.drafts.get(key);
  const row = rowOf(state, key);
  const failure = (message: string) => ({ id: key, message, inputName: field.name });
  if (!draft) return undefined;
  if (key === "city") {
    const message = cityFault(state, field);
    return message ? failure(message) : undefined;
  }
  try {
    if (row) rowChange(row, field.name, draft.values[field.name] ?? field.value);
    return undefined;
  } catch (error) {
    if (error instanceof InvalidField) return failure(error.message);
    throw error;
  }
}

/** -1 is «Назад», 1 «Далее», 0 «Готово». */
export function moveField(state: DayPlanEditorState, direction: -1 | 0 | 1): void {
  const place = mayMove(state) && fieldPlace(state);
  if (!place) return;
  const fault = direction === 1 && faultOnLeaving(state, place);
  if (fault) {
    state.errors.set(fault.id, fault);
    // A conflict, or a command without an answer, keeps its own message and choices.
    if (!state.failure || state.failure.inputName) state.failure = fault;
    // It is shown on the spot, so the next paint must not pull the focus back to it.
    state.revealedFailure = state.failure;
    render(state);
    return;
  }
  if (direction === 1 && place.isLast && place.isOfRow) {
    schedule(state, 0);
    selectMobileRow(state, nextMobileRow(state, place.key)?.id ?? "");
    return;
  }
  const next = direction === 0 ? undefined : place.fields[place.index + direction];
  if (next) {
    enterField(next);
    next.scrollIntoView({ block: "nearest" });
  } else {
    place.field.blur();
    schedule(state, 0);
    render(state);
  }
  syncViewport(state);
}
