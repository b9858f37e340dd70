// Marks that are drawn on the photo.
import type { GalleryAnnotation } from "../../../contracts/galleries";
import { closest } from "../../../lib/dom/dom";

/**
 * Position and size are fractions of the photo from 0 to 1, so a mark fits the photo at whatever
 * size it is shown.
 */
type Spot = Pick<GalleryAnnotation, "kind" | "x" | "y" | "w" | "h">;

/** A shorter drag is a press. */
const SHORTEST = 0.018;

/**
 * Holds a value between 0 and 1: −0.2 becomes 0, and 1.3 becomes 1.
 */
const within = (fraction: number) => Math.min(1, Math.max(0, fraction));

/** In fractions of the photo. A press beside it counts for its edge. */
function placeIn({ left, top, width, height }: DOMRect, { clientX, clientY }: PointerEvent) {
  return { x: within((clientX - left) / width), y: within((clientY - top) / height) };
}

/**
 * Only a drag that is short in both directions is a point, placed where it began. The corners may
 * come in any order: from (0.6, 0.5) to (0.2, 0.7) gives x 0.2, y 0.5, w 0.4, h 0.2.
 */
function spotBetween(start: { x: number; y: number }, end: { x: number; y: number }): Spot {
  const [w, h] = [Math.abs(end.x - start.x), Math.abs(end.y - start.y)];
  if (w < SHORTEST && h < SHORTEST) return { kind: "point", ...start, w: 0, h: 0 };
  return { kind: "rect", x: Math.min(start.x, end.x), y: Math.min(start.y, end.y), w, h };
}

export function bindMarking(
  stage: HTMLElement,
  { isOn, drawn }: { isOn(): boolean; drawn(spot: Spot): unknown },
  signal: AbortSignal,
): void {
  // One controller for each drawing. Aborting it removes both the listeners and the outline.
  let ending = new AbortController();

  function begin(press: PointerEvent): void {
    const frame = stage.querySelector(".photo-frame");
    const box = frame?.getBoundingClientRect();
    // A box without width or height would make placeIn divide by zero. Buttons on the stage keep
    // their own press.
    if (!isOn() || !frame || !box?.width || !box.height || closest(press, "button")) return;
    press.preventDefault();
    // A new press ends a drawing that is still going on, so there is at most one outline.
    ending.abort();
    ending = new AbortController();
    const start = placeIn(box, press);
    const outline = document.createElement("span");
    outline.className = "photo-mark";
    frame.append(outline);
    // A second finger must neither move nor finish this drawing.
    const isOwn = (event: PointerEvent) => event.pointerId === press.pointerId;

    function follow(event: PointerEvent): void {
      if (!isOwn(event) || !box) return;
      const { x, y, w, h } = spotBetween(start, placeIn(box, event));
      const percent = (fraction: number) => `${fraction * 100}%`;
      Object.assign(outline.style, { left: percent(x), top: percent(y), width: percent(w), height: percent(h) });
    }

    function end(event: PointerEvent): void {
      if (!isOwn(event) || !box) return;
      // Ends the drawing before the spot is reported, so the outline has gone when the receiver
      // starts. A cancelled pointer ends it without a mark.
      ending.abort();
      if (event.type === "pointerup") drawn(spotBetween(start, placeIn(box, event)));
    }

    follow(press);
    const { signal: drawing } = ending;
    drawing.addEventListener("abort", () => outline.remove());
    // Listens on the window, so the drag goes on outside the photo.
    addEventListener("pointermove", follow, { signal: drawing });
    for (const type of ["pointerup", "pointercancel"] as const) addEventListener(type, end, { signal: drawing });
  }

  stage.addEventListener("pointerdown", begin, { signal });
  signal.addEventListener("abort", () => ending.abort());
}
