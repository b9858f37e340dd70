import { waitAtMost } from "../async";

const HIDDEN_PAGE_WAIT_MS = 1000;

/** The splash still covers the page. To measure anything now is to lay out a page that nobody will see. */
export function isBooting(): boolean {
  return document.body.classList.contains("booting");
}

let announceShown: () => void;
const shown = new Promise<void>((resolve) => {
  announceShown = resolve;
});

/** Takes the splash's place: the next paint is the first that anybody sees. */
export function showPage(): void {
  document.body.classList.remove("booting");
  document.getElementById("bootSplash")?.remove();
  announceShown();
}

/** Ends after the next paint of the page itself. A hidden page paints nothing, and must still go on. */
export async function nextPaint(): Promise<void> {
  if (isBooting()) await shown;
  await waitAtMost(new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))), HIDDEN_PAGE_WAIT_MS);
}
