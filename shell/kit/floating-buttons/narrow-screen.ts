/*
 * Marks the body on a narrow screen while a docked bar of actions is in sight and while the page
 * scrolls. It also folds the metrics when the screen turns narrow and opens them when it turns
 * wide, remembering the last width class on the element itself.
 */
import { isNarrowScreen } from "../../../lib/dom/dom";
import { findInSight } from "../../../lib/dom/in-sight";
import { isOnScreen } from "./geometry";

const SCROLLING = "tarkel-mobile-actions-scrolling";
const SCROLL_IDLE_MS = 420;

let scrollTimer: number | undefined;

function isDocked(bar: Element): boolean {
  return isOnScreen(bar) && ["sticky", "fixed"].includes(getComputedStyle(bar).position);
}

export function syncNarrowScreenMarks(): void {
  const narrow = isNarrowScreen();
  const occupied = narrow && findInSight(".settings-foot, [data-mobile-form-actions]").some(isDocked);
  document.body.classList.toggle("has-mobile-form-actions", occupied);

  // Only when the width class changes, so that the person's own folding lasts until then.
  const metrics = document.getElementById("workdayMetrics");
  if (!metrics || metrics.dataset.mobile === String(narrow)) return;
  metrics.dataset.mobile = String(narrow);
  metrics.toggleAttribute("open", !narrow);
}

export function clearScrollingMark(): void {
  clearTimeout(scrollTimer);
  document.body.classList.remove(SCROLLING);
}

export function markScrolling(): void {
  if (!isNarrowScreen()) return;
  // Each scroll starts the wait anew through the one shared timer: after scrolls at 0 and 300 ms,
  // the mark goes at 720.
  clearTimeout(scrollTimer);
  document.body.classList.toggle(SCROLLING, true);
  scrollTimer = window.setTimeout(clearScrollingMark, SCROLL_IDLE_MS);
}
