// One line for whoever hears the page. Behind an open dialog nothing is heard, so the line stands in whichever dialog is on top.
import { topDialog } from "./modal-dialog";

/** A line that has just come to its place is heard only from its next change on, as is one that says the same again. */
const SETTLES_MS = 100;
/** Whoever reads the page from its beginning later on would take it for news. */
const FORGOTTEN_MS = 10_000;

/** Kept, since a dialog that is drawn anew or taken away takes the line along. */
let known: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Answers whether it stood there already. */
function bringToTop(line: HTMLElement): boolean {
  const place = topDialog() ?? document.body;
  if (line.parentElement === place) return true;
  place.append(line);
  return false;
}

/** The newest message takes the place of one that has not been said yet. */
export function say(message: string): void {
  known = document.getElementById("spokenLine") ?? known;
  const line = known;
  if (!line) return;
  clearTimeout(timer);
  line.textContent = "";
  bringToTop(line);
  timer = setTimeout(() => {
    // A dialog may have opened or closed over this very message.
    if (!bringToTop(line)) return say(message);
    line.textContent = message;
    timer = setTimeout(() => (line.textContent = ""), FORGOTTEN_MS);
  }, SETTLES_MS);
}
