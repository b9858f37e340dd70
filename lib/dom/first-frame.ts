import { waitAtMost } from "../async";

const HIDDEN_PAGE_WAIT_MS = 1000;

/** The splash still covers the page. To measure anything now is to lay out a page that nobody will see. */
export function isBooting(): boolean {
  return document.body.classList.contains("booting");
}

/** Ends after the next paint. A hidden page paints nothing, and must still go on. */
export function nextPaint(): Promise<unknown> {
  return waitAtMost(new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))), HIDDEN_PAGE_WAIT_MS);
}
