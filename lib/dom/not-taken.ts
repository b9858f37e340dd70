import { hand } from "./hands";

/** From seeing what stands there to having pressed it. */
export const MEANT_MS = 400;

/** Whether the finger or the mouse came down before anybody could have read what has stood there since. A slow phone hears late. */
export function wasTooSoon(since: number): boolean {
  return hand.pressedAt - since < MEANT_MS;
}

/** What the finger was meant for: a message may lie over it that came while it was on its way. */
export function pressedPlace({ target, clientX, clientY }: MouseEvent): EventTarget | null | undefined {
  const isMessage = target instanceof Element && target.id === "toast";
  return isMessage ? document.elementsFromPoint(clientX, clientY)[1] : target;
}

/** For a press that was meant for something else: the control looks shut for a moment, and the next press counts. */
export function showNotTaken(control: Element | null | undefined): void {
  control?.animate({ opacity: [0.35, 0.35, 1] }, { id: "not-taken", duration: MEANT_MS });
}

/**
 * For what slides or changes under a hand, such as the end of a conversation. The answer is to be called whenever it has: a
 * decision that comes too soon afterwards was meant for what had stood there. A list of records needs no call:
 * `still-rows.ts` knows its moves by itself.
 */
export function watchMoves(root: HTMLElement, signal: AbortSignal): () => void {
  let movedAt = Number.NEGATIVE_INFINITY;
  function judge(event: MouseEvent): void {
    const control = event.target instanceof Element && event.target.closest("[data-requires-write]");
    // A key's click has no place.
    if (!control || !event.detail || !wasTooSoon(movedAt)) return;
    event.preventDefault();
    event.stopPropagation();
    showNotTaken(control);
  }
  root.addEventListener("click", judge, { capture: true, signal });
  return () => {
    movedAt = performance.now();
  };
}
