import { hand, refuse } from "./hands";

const CONTROLS = "a, button, input, select, textarea, summary, label, [role=button]";

/** From seeing what stands there to having pressed it. */
export const MEANT_MS = 400;

/** Whether the finger or the mouse came down before anybody could have read what has stood there since. A slow phone hears late. */
export function wasTooSoon(since: number): boolean {
  return hand.pressedAt - since < MEANT_MS;
}

export const NOT_TAKEN = "not-taken";

/** What the finger was meant for: a message may lie over it that came while it was on its way. */
export function pressedPlace({ target, clientX, clientY }: MouseEvent): EventTarget | null | undefined {
  const isMessage = target instanceof Element && target.id === "toast";
  return isMessage ? document.elementsFromPoint(clientX, clientY)[1] : target;
}

/** For a press that was meant for something else: the control looks shut for a moment, and the next press counts. */
export function showNotTaken(control: Element | null | undefined): void {
  // From the end of the press on, if it has been shown as the finger came down.
  for (const shown of control?.getAnimations() ?? []) if (shown.id === NOT_TAKEN) shown.cancel();
  control?.animate({ opacity: [0.35, 0.35, 1] }, { id: NOT_TAKEN, duration: MEANT_MS });
}

/**
 * A sum that is typed at once goes neither to the person who stands there now nor behind the last one's, and the Enter after it
 * presses no button.
 */
function leaveField(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/** The press does nothing, and is seen to do nothing, if it was meant for what had stood at its place before. */
export function refusePress(isMeantForFormer: (control: Element, press: MouseEvent) => boolean): void {
  refuse(["mousedown", "click"], (event) => {
    const press = event as MouseEvent;
    const target = pressedPlace(press);
    const control = target instanceof Element && target.closest(CONTROLS);
    // A key's click has no place.
    if (!control || !press.detail || !isMeantForFormer(control, press)) return false;
    // Already as it comes down: what moves as a field is left may take the click elsewhere.
    showNotTaken(control);
    // The first press of a double click may have put the caret where it is.
    if (press.type === "mousedown" && press.detail === 1) leaveField();
    return true;
  });
}

const movedAt = new WeakMap<Element, number>();

/**
 * To be called whenever something has slid or changed under a hand that is no list of records, such as the end of a conversation. A
 * decision there that comes too soon afterwards was meant for what had stood there.
 */
export function noteMoved(place: Element): void {
  movedAt.set(place, performance.now());
}

refusePress((control) => {
  let place = control.closest("[data-requires-write]") && control;
  while (place && !wasTooSoon(movedAt.get(place) ?? Number.NEGATIVE_INFINITY)) place = place.parentElement;
  return place !== null;
});
