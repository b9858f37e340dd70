// A number that is typed into a filled field takes the old one's place. Behind it or within it, it would be another sum,
// and be booked without a question.
import { textBeforeTyping } from "../../lib/dom/typed-text";

/** A signed sum has the keyboard of a text, for a phone's digits have no minus. */
function isNumberField(target: EventTarget | null): target is HTMLInputElement {
  // A date with a gap is still being typed.
  if (!(target instanceof HTMLInputElement) || target.value.includes("_")) return false;
  if (target.inputMode === "text") return !/\p{L}/u.test(target.value);
  return target.type === "number" || ["numeric", "decimal"].includes(target.inputMode);
}

function selectUntyped(target: EventTarget | null): void {
  if (!isNumberField(target) || target !== document.activeElement || textBeforeTyping(target) !== undefined) return;
  target.select();
}

/** At once, so that neither the next key nor a press that slips can come before it. */
addEventListener("focusin", ({ target }) => selectUntyped(target));

addEventListener(
  "click",
  ({ target, detail }) => {
    // The browser puts the caret where it was clicked, and only after the event. A part that was marked on purpose stays,
    // but a double click marks no more than the thousands.
    setTimeout(() => (detail > 1 || !getSelection()?.toString()) && selectUntyped(target));
  },
  true,
);

/** Enter has handed the number over; the next one is typed without a click. */
addEventListener("change", ({ target }) => void setTimeout(selectUntyped, 0, target));
