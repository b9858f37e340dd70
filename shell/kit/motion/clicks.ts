/*
 * Finds the control behind a plain click by a person and shows the press with a short-lived class
 * and, on button-like controls, a ripple. `pressedControl` does the filtering and `showPress` the
 * drawing, so the caller passes the first one's answer to the second. Timers clean up after each
 * press.
 */
import { closest } from "../../../lib/dom/dom";
import { OVERLAY } from "./vocabulary";

const INTERACTIVE =
  "button, a[href], summary, [role='button'], input[type='button'], input[type='submit'], input[type='reset']";
const RIPPLING =
  "button, .primary-button, .secondary-button, .filter-button, .icon-button, .view-tab, .nav-item, [role='button']";
const PRESS_MS = 180;
const RIPPLE_MS = 460;

/**
 * A second press within 180 ms restarts the control's timer instead of losing the class early.
 */
const pressTimers = new WeakMap<Element, number>();

/** The control that a person's plain click has pressed. */
export function pressedControl(event: MouseEvent): HTMLElement | null {
  const modified = event.metaKey || event.ctrlKey || event.altKey || event.shiftKey;
  if (!event.isTrusted || event.defaultPrevented || event.button !== 0 || modified) return null;
  const control = closest(event, INTERACTIVE);
  return control?.matches(":disabled, [aria-disabled='true'], [data-motion-ripple='off']") ? null : control;
}

function addRipple(control: Element, box: DOMRect, event: MouseEvent): void {
  const ownRipple = () => control.querySelector(":scope > .motion-ripple");
  // A click made by the keyboard has a `detail` of 0 and no useful pointer position, so its ripple
  // starts from the centre.
  const byKeyboard = event.detail === 0;
  // A control of 100 by 40 px gets about 145 px; one of 12 by 12 is raised to 28, and one of 200
  // by 40 is held at 240.
  const measures = {
    x: byKeyboard ? box.width / 2 : event.clientX - box.left,
    y: byKeyboard ? box.height / 2 : event.clientY - box.top,
    size: Math.min(Math.max(1.35 * Math.hypot(box.width, box.height), 28), 240),
  };
  const ripple = Object.assign(document.createElement("span"), { className: "motion-ripple" });
  ripple.setAttribute("aria-hidden", "true");
  ripple.style.pointerEvents = "none";
  for (const [name, pixels] of Object.entries(measures))
    ripple.style.setProperty(`--motion-ripple-${name}`, `${pixels}px`);
  ownRipple()?.remove();
  control.classList.add("motion-ripple-host");
  control.append(ripple);
  // After clicks at 0 and 200 ms, the first timer finds the second ripple at 460 ms and leaves the
  // host class, which the second timer removes at 660 ms.
  setTimeout(() => {
    ripple.remove();
    if (!ownRipple()) control.classList.remove("motion-ripple-host");
  }, RIPPLE_MS);
}

export function showPress(control: Element, event: MouseEvent): void {
  if (control.closest(OVERLAY)) return;
  const box = control.getBoundingClientRect();
  if (!box.width || !box.height) return;
  clearTimeout(pressTimers.get(control));
  control.classList.add("motion-press");
  pressTimers.set(
    control,
    window.setTimeout(() => control.classList.remove("motion-press"), PRESS_MS),
  );
  // An `input` cannot show child elements, so it gets the press class alone.
  if (control.matches(RIPPLING) && !control.matches("input")) addRipple(control, box, event);
}
