// Leaving a field repaints what it counts for, often while the mouse is still down on the next button: that slides away, the
// browser finds the end of the press in another place and clicks only what both places lie in. Such a press would do nothing and
// say nothing. It counts for the control on which it began.
import { isRendered } from "../../lib/dom/dom";
import { refuse } from "../../lib/dom/hands";

const CONTROLS = "a[href], button, input, summary, label";
/** Whoever thinks better of it draws the mouse away. */
const SAME_PLACE_PX = 8;

const placeOf = (control: Element) => control.getBoundingClientRect().toJSON() as DOMRect;

let began: { control: HTMLElement; place: DOMRect; x: number; y: number } | undefined;

addEventListener(
  "mousedown",
  ({ button, target, clientX: x, clientY: y }) => {
    const control = target instanceof Element && target.closest<HTMLElement>(CONTROLS);
    began = control && button === 0 ? { control, place: placeOf(control), x, y } : undefined;
  },
  true,
);

function isAstray({ target, clientX: x, clientY: y, detail }: MouseEvent): boolean {
  const press = began;
  began = undefined;
  if (!press || !detail || !(target instanceof Element)) return false;
  const { control, place } = press;
  const { left, top } = placeOf(control);
  const hasSlid = left !== place.left || top !== place.top;
  const isSteady = Math.hypot(x - press.x, y - press.y) <= SAME_PLACE_PX;
  if (!hasSlid || !isSteady || target === control || !target.contains(control)) return false;
  // It may have left the page, or a dialog may have opened over it.
  const dialog = document.elementFromPoint(x, y)?.closest("dialog") ?? null;
  if (!isRendered(control) || control.closest("dialog") !== dialog) return false;
  control.click();
  return true;
}

refuse(["click"], (event) => isAstray(event as MouseEvent));
