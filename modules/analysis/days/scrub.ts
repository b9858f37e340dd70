// On a phone a day's bar is narrower than a finger: dragging along the chart tells each day's value and opens the one
// at which the finger is lifted.

import { closest } from "../../../lib/dom/dom";

const MOVED_AFTER_PX = 6;
/** So long after a drag a click still belongs to it. A lasting flag would swallow the next honest tap. */
const TRAILING_CLICK_MS = 500;

function centreOf(element: Element): number {
  const { left, width } = element.getBoundingClientRect();
  return left + width / 2;
}

/** Answers with a check whether a click is only the end of a drag. */
export function bindScrub(page: HTMLElement, signal: AbortSignal, openDay: (date: string) => void): () => boolean {
  let endedAt = 0;

  function start(event: PointerEvent): void {
    const plot = closest(event, ".analysis-pulse .chart-plot");
    if (plot && event.button === 0) scrub(plot, event);
  }

  function scrub(plot: HTMLElement, event: PointerEvent): void {
    const gesture = new AbortController();
    let picked: HTMLElement | undefined;

    function move({ clientX }: PointerEvent): void {
      if (!picked && Math.abs(clientX - event.clientX) <= MOVED_AFTER_PX) return;
      const days = [...page.querySelectorAll<HTMLElement>(".analysis-pulse .chart-spot")];
      const distances = days.map((day) => Math.abs(centreOf(day) - clientX));
      const nearest = days[distances.indexOf(Math.min(...distances))];
      if (!nearest || nearest === picked) return;
      picked = nearest;
      plot.classList.add("is-scrubbed");
      // The chart shows the value of the day that has the focus.
      nearest.focus({ preventScroll: true });
    }

    function end({ type }: PointerEvent): void {
      gesture.abort();
      plot.classList.remove("is-scrubbed");
      if (!picked) return;
      endedAt = Date.now();
      if (type === "pointerup" && picked.dataset.day) openDay(picked.dataset.day);
    }

    const options = { signal: gesture.signal };
    document.addEventListener("pointermove", move, options);
    document.addEventListener("pointerup", end, options);
    document.addEventListener("pointercancel", end, options);
  }

  page.addEventListener("pointerdown", start, { signal });
  return () => {
    const isTrailing = Date.now() - endedAt < TRAILING_CLICK_MS;
    endedAt = 0;
    return isTrailing;
  };
}
