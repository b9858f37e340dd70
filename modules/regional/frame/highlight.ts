/** The short highlight of the figures that a live read has changed. A part names them with `data-live`. */
import { gamifReduceMotion } from "../../../lib/dom/less-motion";

const MARK = "reg-live-changed";
const MARK_MS = 680;

/** Gives what runs a paint and marks what it changed. Figures that were not there before are left alone. */
export function createHighlight(root: HTMLElement): (paint: () => void) => void {
  const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>();

  function mark(figure: Element): void {
    clearTimeout(timers.get(figure));
    figure.classList.add(MARK);
    for (const animation of figure.getAnimations()) animation.currentTime = 0;
    const timer = setTimeout(() => figure.classList.remove(MARK), MARK_MS);
    timers.set(figure, timer);
  }

  return (paint) => {
    const before = new Map([...root.querySelectorAll("[data-live]")].map((figure) => [figure, figure.textContent]));
    paint();
    if (gamifReduceMotion()) return;
    for (const [figure, text] of before) if (figure.isConnected && figure.textContent !== text) mark(figure);
  };
}
