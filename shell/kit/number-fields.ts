// A number that is typed into a filled field takes the old one's place. Behind it or within it, it would be another sum,
// and be booked without a question.
import { textBeforeTyping } from "../../lib/dom/hands";

/** «₽», «%» or «мин» stands only behind a number. */
const hasUnit = ({ parentElement }: HTMLInputElement) => parentElement?.querySelector(":scope > .input-unit") != null;

/** A sum that may be negative has the keyboard of a text, for a phone's digits have no minus. */
function isNumberField(target: EventTarget | null): target is HTMLInputElement {
  if (!(target instanceof HTMLInputElement)) return false;
  if (target.type === "number" || ["numeric", "decimal"].includes(target.inputMode) || hasUnit(target)) return true;
  return target.inputMode === "text" && !/\p{L}/u.test(target.value);
}

const DATE_AND_TIME = /^\d\d\.\d\d\.\d{4} ..:..$/;

/** Whoever presses on the time behind a whole date, or still owes it, types that alone. */
function selectContent(field: HTMLInputElement): void {
  const { value, selectionStart: caret, selectionEnd } = field;
  const time = value.length - "чч:мм".length;
  const isAtTime = caret !== null && caret === selectionEnd && caret >= time && caret < value.length;
  if (isAtTime && DATE_AND_TIME.test(value)) field.setSelectionRange(time, value.length);
  else field.select();
}

/** What the field held when it was selected, or a key was let go there, last. */
let known: string | undefined;

function selectUntyped(target: EventTarget | null): void {
  if (!isNumberField(target) || target !== document.activeElement || textBeforeTyping(target) !== undefined) return;
  known = target.value;
  selectContent(target);
}

/** At once, so that neither the next key nor a press that slips can come before it. */
addEventListener("focusin", ({ target }) => selectUntyped(target));
// What is selected can be dragged away: a press that slips to the next row would book one person's sum for another.
addEventListener("dragstart", (event) => isNumberField(event.target) && event.preventDefault());

let due: (() => void) | undefined;

function settle(): void {
  due?.();
  due = undefined;
}

/** The browser puts the caret, or the screen another text, only after the event. */
function selectAfter(event: Event, isMeant = () => true): void {
  due = () => isMeant() && selectUntyped(event.target);
  setTimeout(settle);
}

// On a busy device the next key overtakes the timer.
addEventListener("keydown", settle, true);
// A number that the server's answer has put under the caret is selected by nobody.
addEventListener(
  "keydown",
  ({ target }) => isNumberField(target) && target.value !== known && selectUntyped(target),
  true,
);
addEventListener(
  "keyup",
  ({ target }) => {
    if (isNumberField(target)) known = target.value;
  },
  true,
);
// A part that was marked on purpose stays, but a double click marks no more than the thousands.
addEventListener("click", (event) => selectAfter(event, () => event.detail > 1 || !String(getSelection())), true);
// Enter has handed the number over; the next one is typed without a click.
addEventListener("change", (event) => selectAfter(event));
