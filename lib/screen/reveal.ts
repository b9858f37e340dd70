// Shows the record that a link or a notification led to.
import { sleep } from "../async";
import "./reveal.css";

const SHOWN_MS = 1300;
const LOOK_EVERY_MS = 150;
const PATIENCE_MS = 6500;
/** Deleted, and still drawn at its place because a hand is in the list (`still-rows.ts`). */
const HELD = "[inert][data-gone]";
/** For what was deleted: only some screens still list it. */
export const GONE_PATIENCE_MS = 600;

let newestSearch = 0;
let fading: ReturnType<typeof setTimeout> | undefined;

export function revealRow(row: Element | null | undefined): void {
  if (!row) return;
  clearTimeout(fading);
  document.documentElement.style.removeProperty("--revealed-for");
  for (const older of document.querySelectorAll(".is-revealed")) older.classList.remove("is-revealed");
  // First: until then a row that was never on screen may have a guessed height.
  row.classList.add("is-revealed");
  // The middle of what is taller than the window would hide its head.
  const block = row.getBoundingClientRect().height > innerHeight / 2 ? "start" : "center";
  row.scrollIntoView({ block, inline: "nearest" });
  fading = setTimeout(() => row.classList.remove("is-revealed"), SHOWN_MS);
}

/** For whoever comes from another screen and still looks about: what is shown just now stays marked for so long. */
export function keepRevealed(forMs: number): void {
  const { style } = document.documentElement;
  style.setProperty("--revealed-for", `${forMs}ms`);
  clearTimeout(fading);
  fading = setTimeout(() => {
    for (const row of document.querySelectorAll(".is-revealed")) row.classList.remove("is-revealed");
    style.removeProperty("--revealed-for");
  }, forMs);
}

/** For what is read or painted a little later. Only the newest search goes on. */
export async function revealSoon(find: () => Element | null | undefined, patienceMs = PATIENCE_MS): Promise<boolean> {
  const search = ++newestSearch;
  const patienceEnds = performance.now() + patienceMs;
  while (search === newestSearch) {
    const row = find();
    const found = row?.closest(HELD) ? undefined : row;
    if (found) revealRow(found);
    if (found || performance.now() > patienceEnds) return Boolean(found);
    await sleep(LOOK_EVERY_MS);
  }
  return true;
}
