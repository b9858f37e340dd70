import { paintText } from "../../lib/dom/paint";
import { fmtRub } from "./cabinet";

const COUNT_UP_MS = 600;

/** The count-up that an element is in; a newer amount ends it. */
const countUps = new WeakMap<Element, number>();

/** Plays a class's animation again from its start. */
export function restartMark(element: HTMLElement, mark: string): void {
  element.classList.remove(mark);
  void element.offsetWidth;
  element.classList.add(mark);
}

export function animateMoney(element: HTMLElement, from: number, to: number, animate: boolean): void {
  cancelAnimationFrame(countUps.get(element) ?? 0);
  // A hidden page draws no frames, and would keep the old amount.
  if (!animate || document.hidden || Math.round(from) === Math.round(to)) return void paintText(element, fmtRub(to));
  restartMark(element, "pop");
  const startedAt = performance.now();
  function step(): void {
    const part = Math.min(1, (performance.now() - startedAt) / COUNT_UP_MS);
    paintText(element, fmtRub(from + (to - from) * (1 - (1 - part) ** 3)));
    if (part < 1) countUps.set(element, requestAnimationFrame(step));
  }
  step();
}
