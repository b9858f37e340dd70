/*
 * Turns drags and arrow keys on a divider into one width in pixels, handed to the styles as a
 * custom property of the page. `show` applies a width within its limits, and `resize` also stores
 * it, so the stored width is applied at the start without being written back. With nothing stored,
 * the property is left unset.
 */
import { readStored, writeStored } from "../../../lib/storage";

const SUM_TABLE_W_KEY = "tk:sumtablew";
const NARROWEST = 420;
const WIDEST = 1300;
const KEY_STEPS: Readonly<Record<string, number>> = { ArrowLeft: -24, ArrowRight: 24 };

/** The divider between the table and the rail sets the table's width, which the device remembers. */
export function setupSummaryResizer(page: HTMLElement, divider: HTMLElement): void {
  const tableWidth = () => page.querySelector(".summary-main")?.clientWidth ?? 0;
  let start: { x: number; width: number } | undefined;

  function show(wanted: number): number {
    // A wanted 300 becomes 420, and 2000 becomes 1300.
    const width = Math.round(Math.min(WIDEST, Math.max(NARROWEST, wanted)));
    page.style.setProperty("--sum-table-w", `${width}px`);
    divider.ariaValueNow = String(width);
    return width;
  }

  const resize = (wanted: number) => writeStored(SUM_TABLE_W_KEY, String(show(wanted)));
  const stored = Number.parseInt(readStored(SUM_TABLE_W_KEY) ?? "", 10);
  if (Number.isFinite(stored)) show(stored);
  else divider.ariaValueNow = String(NARROWEST);

  divider.addEventListener("pointerdown", (event) => {
    event.preventDefault();
    // Moves are measured from the press and not from each other: pressed at 500 with a table of
    // 700, a pointer at 560 gives 760.
    start = { x: event.clientX, width: tableWidth() };
    // Keeps the moves coming when the pointer leaves the thin divider. Losing the capture, for
    // whatever cause, ends the drag.
    divider.setPointerCapture(event.pointerId);
  });
  divider.addEventListener("pointermove", ({ clientX }) => start && resize(start.width + clientX - start.x));
  divider.addEventListener("lostpointercapture", () => {
    start = undefined;
  });
  divider.addEventListener("keydown", ({ key }) => KEY_STEPS[key] && resize(tableWidth() + KEY_STEPS[key]));
}
