// The browser paints every card within a window and a half of the edge again at each key, and that is most of a long
// day. While the caret stands in a card, the list is clipped to the window's surroundings. The other cards are then not
// painted, but stay in the page, where Tab, Enter and find-in-page reach them; the scroll there lifts the clip.
import { afterNextFrame } from "./keystroke";

/** Of the window's height, above and below it: what a scroll may uncover before the page hears of it. */
const MARGIN = 0.25;

export function paintNearCardsOnly(list: HTMLElement, signal: AbortSignal): void {
  let isClipped = false;

  function clip(): void {
    if (isClipped || signal.aborted || !list.querySelector("input:focus")) return;
    // Not `innerHeight`, which shrinks on a zoomed page that can still be panned.
    const { clientHeight } = document.documentElement;
    const windowTop = -list.getBoundingClientRect().top;
    const [top, bottom] = [-MARGIN, 1 + MARGIN].map((share) => Math.round(windowTop + share * clientHeight));
    list.style.clipPath = `inset(${top}px -2rem calc(100% - ${bottom}px))`;
    isClipped = true;
  }

  function release(): void {
    if (isClipped) list.style.removeProperty("clip-path");
    isClipped = false;
  }

  // After the frame, when measuring costs nothing.
  for (const type of ["focusin", "input"]) {
    list.addEventListener(type, () => isClipped || afterNextFrame(clip), { signal });
  }
  list.addEventListener("focusout", release, { signal });
  for (const type of ["scroll", "resize", "beforeprint"]) addEventListener(type, release, { signal });
  // Whatever comes or goes above the list moves it without a scroll.
  const sizes = new ResizeObserver(release);
  sizes.observe(list.closest("#betaBoard") ?? list);
  signal.addEventListener("abort", () => sizes.disconnect());
}
