/** The dialog of that id, made at its first use. */
export function ownDialog(id: string): HTMLDialogElement {
  const known = document.getElementById(id);
  if (known instanceof HTMLDialogElement) return known;
  return document.body.appendChild(Object.assign(document.createElement("dialog"), { id }));
}

/**
 * The browser reports a close some time after it happened. When the dialog is open again by then, the report is
 * about an earlier question and must not answer this one.
 */
export function onClosed(dialog: HTMLDialogElement, dismiss: () => void, signal?: AbortSignal): void {
  dialog.addEventListener("close", () => dialog.open || dismiss(), { signal });
}

/** A text selection that is dragged out of the box also ends in a click on the backdrop; it dismisses nothing. */
export function onBackdropClick(dialog: HTMLDialogElement, dismiss: () => void, signal?: AbortSignal): void {
  let pressedInside = false;

  function isOnBackdrop({ target, clientX, clientY }: MouseEvent): boolean {
    const { left, right, top, bottom } = dialog.getBoundingClientRect();
    return target === dialog && (clientX < left || clientX > right || clientY < top || clientY > bottom);
  }

  function pressed(event: PointerEvent): void {
    pressedInside = !isOnBackdrop(event);
  }

  function clicked(event: MouseEvent): void {
    if (!pressedInside && isOnBackdrop(event)) dismiss();
    pressedInside = false;
  }

  dialog.addEventListener("pointerdown", pressed, { signal });
  dialog.addEventListener("click", clicked, { signal });
}
