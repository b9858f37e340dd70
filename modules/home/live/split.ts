// The handle between the live board and its detail panel.
import { followDrag } from "../../../lib/dom/drag";
import { readStored, writeStored } from "../../../lib/storage";

const TN_DETAIL_W_KEY = "tq:home:detail-width";
/**
 * In pixels; `least` and `most` bind stored, dragged and stepped widths alike.
 */
const WIDTH = { least: 300, usual: 360, most: 560 };
/**
 * The panel lies to the right of the handle, so a step to the left widens it.
 */
const KEY_STEPS: Record<string, number> = { ArrowLeft: 24, ArrowRight: -24 };
const HALF_HANDLE = 5;
/** The panel then stands below the board. */
const STACKED = "(max-width: 1180px)";

const tnClampW = (width: number) => Math.round(Math.min(WIDTH.most, Math.max(WIDTH.least, width)));

/** Answers with what applies the stored width. */
export function setupTnSplit(board: HTMLElement, handle: HTMLElement, signal: AbortSignal): () => void {
  // Shared by dragging, stepping and the returned function, so each goes on from the last width
  // set.
  let width = WIDTH.usual;
  const store = () => writeStored(TN_DETAIL_W_KEY, String(width));

  function setWidth(wanted: number): void {
    width = tnClampW(wanted);
    board.style.setProperty("--tn-detail-w", `${width}px`);
    handle.ariaValueNow = String(width);
  }

  async function drag(press: PointerEvent): Promise<void> {
    if (press.button !== 0 || matchMedia(STACKED).matches) return;
    // The panel's width as the pointer has it. With the board's right edge at 1200 and a press at
    // 835 it is 1200 − 835 − 5 = 360; a move of −40 then gives 400.
    const atPress = board.getBoundingClientRect().right - press.clientX - HALF_HANDLE;
    await followDrag(handle, press, (moved) => setWidth(atPress - moved));
    // Written once after the drag, not at each move.
    store();
  }

  function step(event: KeyboardEvent): void {
    const change = KEY_STEPS[event.key];
    if (!change) return;
    event.preventDefault();
    setWidth(width + change);
    store();
  }

  handle.addEventListener("pointerdown", drag, { signal });
  handle.addEventListener("keydown", step, { signal });
  // Nothing stored, or text that is no number, keeps the current width; a stored 900 becomes 560.
  return () => setWidth(Number(readStored(TN_DETAIL_W_KEY)) || width);
}
