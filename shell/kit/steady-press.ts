// Leaving a field repaints what it counts for, often while the mouse is still down on the next button: that slides away, the
// browser finds the end of the press in another place and clicks only what both places lie in. Such a press would do nothing and
// say nothing. It counts for the control on which it began.
import { refuse } from "../../lib/dom/hands";

const CONTROLS = "a[href], button, input, summary, label";
/** Whoever thinks better of it draws the mouse away. */
const SAME_PLACE_PX = 8;

let began: { control: HTMLElement; x: number; y: number } | undefined;

addEventListener(
  "mousedown",
  ({ button, target, clientX: x, clientY: y }) => {
    const control = target instanceof Element && target.closest<HTMLElement>(CONTROLS);
    began = control && button === 0 ? { control, x, y } : undefined;
  },
  true,
);

function isAstray({ target, clientX, clientY, detail }: MouseEvent): boolean {
  const press = began;
  began = undefined;
  if (!press || !detail || !(target instanceof Element)) return false;
  const { control, x, y } = press;
  if (target === control || !target.contains(control) || Math.hypot(clientX - x, clientY - y) > SAME_PLACE_PX)
    return false;
  control.click();
  return true;
}

refuse(["click"], (event) => isAstray(event as MouseEvent));
