// The typed character is on screen first, and the figures that follow from it one frame later. On a slow phone
// that is the difference between a field that keeps up with the fingers and one that does not.

let catchUp = () => {};
let awaitsFrame = false;

/** While true, a repaint of figures may be left out: one is coming. */
export function keystrokeAwaitsFrame(): boolean {
  return awaitsFrame;
}

function noteKeystroke({ target }: Event): void {
  if (awaitsFrame || !(target instanceof HTMLInputElement && target.matches("#betaBoard :not([type=checkbox])")))
    return;
  awaitsFrame = true;
  requestAnimationFrame(() =>
    setTimeout(() => {
      awaitsFrame = false;
      catchUp();
    }),
  );
}

export function repaintAfterKeystrokes(repaint: () => void): void {
  catchUp = repaint;
  addEventListener("input", noteKeystroke, { capture: true });
}
