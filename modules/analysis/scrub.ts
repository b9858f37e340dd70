// Dragging along the analysis board's strip of days names the day under the pointer and opens it on release.

const MOVED_AFTER_PX = 6;
const LABEL_RISE_PX = 32;
const LABEL_MARGIN_PX = 48;

function centreOf(element: Element): number {
  const { left, width } = element.getBoundingClientRect();
  return left + width / 2;
}

/** `onEnd` is not called for a tap, and hears no day when the browser took the gesture away. */
export function scrubDays(strip: HTMLElement, start: PointerEvent, onEnd: (day: string | undefined) => void): void {
  const chart = strip.closest(".aj2-p-chart");
  const columns = [...strip.querySelectorAll<HTMLElement>(".aj2-p-col")];
  // Where the days do not fit, the finger scrolls them instead.
  if (!columns.length || (chart && chart.scrollWidth > chart.clientWidth)) return;
  const gesture = new AbortController();
  const label = document.createElement("div");
  label.className = "aj2-p-scrublbl";
  let picked: HTMLElement | undefined;

  function pick(column: HTMLElement): void {
    const { left, width } = strip.getBoundingClientRect();
    const centre = Math.max(LABEL_MARGIN_PX, Math.min(width - LABEL_MARGIN_PX, centreOf(column) - left));
    picked?.classList.remove("is-scrub");
    picked = column;
    column.classList.add("is-scrub");
    label.textContent = column.ariaLabel;
    Object.assign(label.style, { top: `${-LABEL_RISE_PX}px`, left: `${centre}px` });
    strip.append(label);
  }

  function move(event: PointerEvent): void {
    if (!picked && Math.abs(event.clientX - start.clientX) <= MOVED_AFTER_PX) return;
    const distances = columns.map((column) => Math.abs(centreOf(column) - event.clientX));
    const nearest = columns[distances.indexOf(Math.min(...distances))];
    if (nearest && nearest !== picked) pick(nearest);
    if (event.cancelable) event.preventDefault();
  }

  function end({ type }: PointerEvent): void {
    gesture.abort();
    label.remove();
    picked?.classList.remove("is-scrub");
    if (picked) onEnd(type === "pointerup" ? picked.dataset.ajDay : undefined);
  }

  try {
    strip.setPointerCapture(start.pointerId);
  } catch {
    // The listeners sit on the document and follow the pointer without it.
  }
  const { signal } = gesture;
  document.addEventListener("pointermove", move, { signal });
  document.addEventListener("pointerup", end, { signal });
  document.addEventListener("pointercancel", end, { signal });
}
