import { closest } from "../../../lib/dom/dom";
import { hasWaitingValue, isControl, showDrawnValue } from "../../../lib/dom/patch-fields";

/** Knows when the operator's hands are on the card list, so that no card slides away from under them. */
export interface Hands {
  /** A field has the focus, or a press has begun and its click is still to come. */
  busy(): boolean;
  /**
   * For changes that the operator asked for, such as cancelling a reduction: they show at once even in the
   * focused field, unless something has been typed there since it took the focus.
   */
  refreshUntouchedField(): void;
}

export function watchHands(list: HTMLElement, onFree: () => void): Hands {
  // Remembered rather than asked for: on its way from one field to the next the focus is nowhere.
  let field: Element | null = null;
  let typed = false;
  let pressed = false;

  function lookAgain(): void {
    setTimeout(() => {
      if (field !== document.activeElement) field = null;
      if (!field && !pressed) onFree();
    });
  }

  function endPress(): void {
    if (!pressed) return;
    pressed = false;
    lookAgain();
  }

  list.addEventListener("focusin", ({ target }) => {
    field = isControl(target) ? target : field;
    typed = false;
  });
  list.addEventListener("focusout", lookAgain);
  list.addEventListener("input", () => (typed = true), { capture: true });
  // A mouse takes the focus away when it goes down; a finger's whole click comes after it has been lifted.
  list.addEventListener("mousedown", () => (pressed = true));
  for (const end of ["mouseup", "dragend", "contextmenu", "blur"]) addEventListener(end, endPress);
  // On some phones a tapped button leaves the focus in the field, which would then hide what the button did.
  list.addEventListener(
    "click",
    (event) => {
      if (closest(event, "button") && isControl(field)) field.blur();
    },
    { capture: true },
  );

  return {
    busy: () => pressed || field?.isConnected === true,
    refreshUntouchedField() {
      if (!typed && field instanceof HTMLInputElement && hasWaitingValue(field)) showDrawnValue(field);
    },
  };
}
