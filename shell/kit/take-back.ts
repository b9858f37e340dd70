// Where leaving a field saves it, Escape is the way out that saves nothing.
import { hasSaveButton } from "../../lib/dom/dom";
import { forgetTyped, textBeforeTyping, typeInto } from "../../lib/dom/hands";

type Field = HTMLInputElement | HTMLTextAreaElement;

/** A search shows its results, and most text areas hold a message that waits to be sent. */
const SAVES_ITSELF = "input:not([type=search], [inputmode=search]), textarea[data-saves-itself]";

/** A form is saved by its button; in a dialog, Escape leaves it as a whole. */
function savesItself(target: EventTarget | null): target is Field {
  if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return false;
  return target.matches(SAVES_ITSELF) && !hasSaveButton(target.form);
}

function putBack(field: Field, text: string): void {
  typeInto(field, text);
  forgetTyped(field);
  if (field instanceof HTMLInputElement) field.select();
}

/** Before the screen's own keys, so that what Escape closes there is left with the old text. */
function onKey(event: KeyboardEvent): void {
  const { key, target, isComposing } = event;
  const before = textBeforeTyping(target);
  if (key !== "Escape" || isComposing || before === undefined || !savesItself(target)) return;
  if (target.value === before) return;
  // The dialog around it stays open.
  event.preventDefault();
  putBack(target, before);
}

addEventListener("keydown", onKey, true);
