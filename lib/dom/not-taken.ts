/** From seeing what stands there to having pressed it. */
export const MEANT_MS = 400;

/** For a press that was meant for something else: the control looks shut for a moment, and the next press counts. */
export function showNotTaken(control: Element | null | undefined): void {
  control?.animate({ opacity: [0.35, 0.35, 1] }, { id: "not-taken", duration: MEANT_MS });
}
