import { paintText } from "../../lib/dom/paint";
import { asNumber } from "../../lib/parse";
import { fmtRub } from "./cabinet";

const COUNT_UP_MS = 600;
const BAR_START_MS = 20;

/** The count-up that an element is in; a newer amount ends it. */
const countUps = new WeakMap<Element, number>();

export function reducesMotion(): boolean {
  return (
    document.documentElement.classList.contains("less-motion") || matchMedia("(prefers-reduced-motion: reduce)").matches
  );
}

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

/** Lets the sheet's transition draw a bar from zero. */
export function setBarFillEl(bar: HTMLElement | null | undefined, percent: number, reduce = reducesMotion()): void {
  if (!bar) return;
  const fill = () => bar.style.setProperty("width", `${Math.min(100, Math.max(0, asNumber(percent)))}%`);
  if (reduce || document.hidden) return void fill();
  bar.style.width = "0%";
  void bar.offsetWidth;
  setTimeout(fill, BAR_START_MS);
}
