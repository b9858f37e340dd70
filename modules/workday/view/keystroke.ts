// The typed character is on screen first, and the figures that follow from it one frame later. On a slow phone
// that is the difference between a field that keeps up with the fingers and one that does not.

/** A field has just been entered or typed in for this long: the next key is likely on its way. */
const PAUSE_MS = 500;

let catchUp = () => {};
let awaitsFrame = false;
let pause: ReturnType<typeof setTimeout> | undefined;

/** While true, what only follows from other people's news may wait: a repaint comes with the pause. */
export function keysAreComing(): boolean {
  return pause !== undefined;
}

export function afterNextFrame(work: () => void): void {
  requestAnimationFrame(() => setTimeout(work));
}

function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement && target.matches("#betaBoard :not([type=checkbox])");
}

function expectKeys({ target }: Event): void {
  if (!isTextField(target)) return;
  clearTimeout(pause);
  pause = setTimeout(() => {
    pause = undefined;
    catchUp();
  }, PAUSE_MS);
}

/** While true, a repaint of figures may be left out: one is coming. */
export function keystrokeAwaitsFrame(): boolean {
  return awaitsFrame;
}

function noteKeystroke({ target }: Event): void {
  if (awaitsFrame || !isTextField(target)) return;
  awaitsFrame = true;
  afterNextFrame(() => {
    awaitsFrame = false;
    catchUp();
  });
}

export function repaintAfterKeystrokes(repaint: () => void, signal: AbortSignal): void {
  catchUp = repaint;
  addEventListener("input", noteKeystroke, { capture: true, signal });
  for (const type of ["focusin", "input"]) addEventListener(type, expectKeys, { capture: true, signal });
}
