// What the dialog hears, and to whom it hands it. Nothing is repainted under a pressed pointer or a composition.
import { closest } from "../../../lib/dom/dom";
import { isControl } from "../../../lib/dom/patch-fields";
import { cancelAutosave, schedule } from "../autosave";
import { draftKeyOf, editingField, enterField, type PlanField, settleEditing } from "../editing";
import { input } from "../input";
import { type DayPlanEditorState, type EditorPlace, mobile } from "../state";
import { persist } from "../stored";
import { closePointList } from "../view/point-picker";
import { click, KEEPS_FOCUS } from "./clicks";
import { changeApproval } from "./commands";
import { keydown } from "./keys";
import type { PlanRoom } from "./room";

type Events = HTMLElementEventMap & WindowEventMap;
type On = <Type extends keyof Events>(
  target: EventTarget | null,
  type: Type,
  handle: (state: DayPlanEditorState, event: Events[Type]) => unknown,
) => void;

const COMBOBOX = "[data-dp-combobox]";
/**
 * Maps a field's name to its member of state.replacement. These values are kept there and do not
 * pass through input().
 */
const REPLACEMENT_FIELDS: Readonly<Record<string, "query" | "amount" | "reason">> = {
  replacementSearch: "query",
  replacementAmount: "amount",
  replacementReason: "reason",
};
const DISCLOSURES = [
  ["data-dp-guidance-details", "guidanceExpanded"],
  ["data-dp-city-plan", "planExpanded"],
  ["data-dp-points-summary", "pointsExpanded"],
] as const;
/** A touch's click comes a moment after its release, and may never come. */
const CLICK_WAIT_MS = 400;

/**
 * Sends typed text to one of three places: the open replacement, the search for a new person, or
 * the drafts by way of input(). Search texts go without an autosave.
 */
function typeInto(state: DayPlanEditorState, field: PlanField): void {
  const member = REPLACEMENT_FIELDS[field.name];
  if (member && state.replacement) {
    state.replacement[member] = field.value;
    persist(state);
    if (member === "query") state.view.syncStatus(state);
  } else if (field.name === "employeeSearch") {
    state.search = field.value;
    state.view.syncStatus(state);
  } else {
    const { pointPicker: picker } = state;
    // Typing into the field whose list is open filters that list anew. The highlight goes back to
    // -1, so Enter cannot choose a point that the filter has moved.
    if (field.name === "locationName" && picker && picker.id === draftKeyOf(field))
      Object.assign(picker, { query: field.value, index: -1 });
    input(state, field);
  }
}

function listenToFields(on: On, dialog: HTMLElement, room: PlanRoom): void {
  on(dialog, "input", (state, { target }) => isControl(target) && typeInto(state, target));
  on(dialog, "change", (state, { target }) => {
    if (target instanceof HTMLSelectElement) {
      input(state, target);
      // A select has its final value at once, so there is no pause in the typing to wait for.
      return schedule(state, 0);
    }
    if (!(target instanceof HTMLInputElement)) return;
    if (target.name === "regionalApproval") return changeApproval(state, target);
    return target.name === "planDate" && room.changeDate(state, target.value);
  });
  on(dialog, "compositionstart", (state) => {
    state.composing = true;
    // A save in the middle of a composition could send half a word.
    cancelAutosave(state);
  });
  on(dialog, "compositionend", (state, { target }) => {
    state.composing = false;
    if (isControl(target)) typeInto(state, target);
    // The start of the composition cancelled the timer, so older drafts need a new one unless
    // typeInto has just set it.
    if (!state.timer && state.drafts.size) schedule(state);
    settleEditing(state);
  });
  on(dialog, "focusin", (state) => state.view.syncViewport(state));
  on(dialog, "focusout", (state, event) => {
    const { target, relatedTarget } = event;
    const combobox = closest(event, COMBOBOX);
    // Focus that moves within the same combobox, say from the field to its arrow, keeps the list.
    // Without a relatedTarget the list closes.
    if (state.pointPicker && combobox && !(relatedTarget instanceof Node && combobox.contains(relatedTarget)))
      closePointList(state);
    if (isControl(target) && draftKeyOf(target)) schedule(state, 0);
    settleEditing(state);
  });
  on(dialog, "keydown", keydown);
  // A paint that removes the focused button leaves the keys to the page.
  on(document.body, "keydown", (state, event) => event.target === document.body && keydown(state, event));
  on(dialog, "submit", (_state, event) => event.preventDefault());
}

function listenToPointer(on: On, dialog: HTMLElement, room: PlanRoom): void {
  let clickWait: ReturnType<typeof setTimeout> | undefined;

  // Ends the press and lets held-back painting go on. Clearing the timer keeps a second release
  // from following the first.
  function release(state: DayPlanEditorState): void {
    clearTimeout(clickWait);
    state.pointerActive = false;
    settleEditing(state);
  }

  on(dialog, "pointerdown", (state, event) => {
    // A timer left from the previous tap would otherwise end this new press halfway through.
    clearTimeout(clickWait);
    state.pointerActive = true;
    if (closest(event, KEEPS_FOCUS)) event.preventDefault();
    if (state.pointPicker && !closest(event, COMBOBOX)) closePointList(state);
  });
  // On a phone the arrow opens the list only; the next tap is what goes into its field.
  on(dialog, "mousedown", (state, event) => {
    const { target: field } = event;
    // Steps in only for an unfocused field whose own list is open; the default is then replaced by
    // enterField.
    if (!isControl(field) || field === document.activeElement || state.pointPicker?.id !== draftKeyOf(field)) return;
    event.preventDefault();
    enterField(field);
  });
  on(window, "pointerup", (state, event) => {
    // A paint between the release and the click would move the button from under the finger.
    if (state.pointerActive && closest(event, "button:enabled")) clickWait = setTimeout(release, CLICK_WAIT_MS, state);
    else release(state);
  });
  on(window, "pointercancel", release);
  on(dialog, "click", (state, event) => {
    // The click has come, so the wait of up to 400 ms ends here, before the command is handled.
    release(state);
    return click(room, state, event);
  });
}

/**
 * Registers the listeners once for the dialog. They end with the host's signal, not with a single
 * editor.
 */
export function listenToDialog({ host, dialog }: EditorPlace, room: PlanRoom): void {
  const on: On = (target, type, handle) => {
    const hear = (event: Events[typeof type]) => {
      // The editor is looked up when the event arrives, so the same listeners serve whichever one
      // is open then, and do nothing while there is none.
      const state = room.editor();
      if (state) void handle(state, event);
    };
    // A disclosure's toggle does not bubble. The checker cannot tie the name of an event to its kind on any target.
    target?.addEventListener(type, hear as EventListener, { capture: type === "toggle", signal: host.signal });
  };

  listenToFields(on, dialog, room);
  listenToPointer(on, dialog, room);
  on(dialog, "toggle", (state, { target }) => {
    if (!(target instanceof HTMLDetailsElement)) return;
    for (const [mark, member] of DISCLOSURES) if (target.hasAttribute(mark)) state[member] = target.open;
  });
  on(window, "beforeunload", (state, event) => {
    // An unconfirmed command, an open replacement or a draft is each enough to make the browser
    // ask. The device's copy is written first, since the page may go away after the answer.
    if (!state.pending && !state.replacement && !state.drafts.size) return;
    persist(state);
    event.preventDefault();
  });
  on(window, "resize", (state) => state.view.syncViewport(state));
  // visualViewport may be null, in which case the registration is skipped.
  on(visualViewport, "scroll", (state) => state.view.syncViewport(state));
  on(visualViewport, "resize", (state) => {
    state.view.syncViewport(state);
    // On a phone the on-screen keyboard shrinks the visible part and could cover the field being
    // edited.
    if (mobile()) editingField(state)?.scrollIntoView({ block: "nearest", behavior: "instant" });
  });
}
