import { closest } from "../../lib/dom/dom";
import { HORIZONTAL_DOMINANCE, LOCK_AFTER_PX, LONGEST_MS, SHORTEST_PX } from "../../lib/dom/swipe";

/** Rows that scroll sideways, and whatever is typed in. */
const OWN_GESTURES = `.beta-strip, .beta-tools, .lb-funnel, .ivb-strip, .view-tabs, .hire-source-filters, [data-own-swipe],
  input, textarea, select, dialog,
  [contenteditable]:not([contenteditable="false"])`;

/** Hears 1 for a swipe to the left and -1 for one to the right. A swipe that moved the menu never ends here. */
export function bindHiringSwipe(pages: string, onSwipe: (direction: number) => void, signal: AbortSignal): void {
  let gesture: { start: Touch; at: number; isHorizontal?: boolean } | undefined;

  function travelOf(start: Touch, { pageX, pageY }: Touch) {
    return { across: Math.abs(pageX - start.pageX), aside: Math.abs(pageY - start.pageY) };
  }

  function begin(event: TouchEvent): void {
    const [start, secondFinger] = event.touches;
    const counts = start && !secondFinger && closest(event, pages) && !closest(event, OWN_GESTURES);
    gesture = counts ? { start, at: Date.now() } : undefined;
  }

  function move({ touches: [touch] }: TouchEvent): void {
    if (!gesture || !touch) return;
    const { across, aside } = travelOf(gesture.start, touch);
    if (Math.max(across, aside) > LOCK_AFTER_PX) gesture.isHorizontal ??= across > aside;
  }

  function end({ changedTouches: [touch] }: TouchEvent): void {
    const ended = gesture;
    gesture = undefined;
    if (!ended?.isHorizontal || !touch || Date.now() - ended.at > LONGEST_MS) return;
    const { across, aside } = travelOf(ended.start, touch);
    if (across >= SHORTEST_PX && across >= HORIZONTAL_DOMINANCE * aside)
      onSwipe(Math.sign(ended.start.pageX - touch.pageX));
  }

  document.addEventListener("touchstart", begin, { passive: true, signal });
  document.addEventListener("touchmove", move, { passive: true, signal });
  document.addEventListener("touchend", end, { passive: true, signal });
}
