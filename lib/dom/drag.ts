/**
 * Follows a pressed pointer until it lets go. `onMove` hears how far to the right of the press it is.
 * The grip is marked meanwhile, which also holds the live refresh.
 */
export function followDrag(grip: HTMLElement, press: PointerEvent, onMove: (moved: number) => void): Promise<void> {
  press.preventDefault();
  press.stopPropagation();
  grip.classList.add("is-drag");
  // Heard on the window: the drag goes on when the pointer leaves the grip, or a repaint takes the grip away.
  const ended = new AbortController();
  const { signal } = ended;
  const isOwn = (event: PointerEvent) => event.pointerId === press.pointerId;
  addEventListener("pointermove", (event) => isOwn(event) && onMove(event.clientX - press.clientX), { signal });

  return new Promise((resolve) => {
    function end(event: PointerEvent): void {
      if (!isOwn(event)) return;
      ended.abort();
      grip.classList.remove("is-drag");
      resolve();
    }
    addEventListener("pointerup", end, { signal });
    addEventListener("pointercancel", end, { signal });
  });
}
