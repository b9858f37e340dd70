// The search and the list of hotkeys lie over the page as windows, whose markup it has from the start.

let returnFocus: (() => void) | undefined;

export function byId<Found extends HTMLElement = HTMLElement>(id: string): Found | undefined {
  return document.querySelector<Found>(`#${id}`) ?? undefined;
}

export const isShown = (overlay: HTMLElement | undefined) => overlay?.hidden === false;

/** Closing it hands the focus back to whoever has it now. */
export function showOverlay(overlay: HTMLElement, firstControl: HTMLElement | undefined): void {
  const owner = document.activeElement;
  returnFocus = () => {
    if (owner instanceof HTMLElement && owner.isConnected) owner.focus({ preventScroll: true });
  };
  overlay.hidden = false;
  firstControl?.focus();
}

/** Answers whether it was shown. */
export function hideOverlay(overlay: HTMLElement | undefined): boolean {
  if (!overlay || overlay.hidden) return false;
  overlay.hidden = true;
  returnFocus?.();
  return true;
}

export const closeSearch = () => hideOverlay(byId("cmdkOverlay"));

export function closeOnBackdrop(overlay: HTMLElement | undefined, dismiss: () => unknown): void {
  overlay?.addEventListener("mousedown", (event) => {
    if (event.target !== overlay) return;
    // The press itself would take away the focus that closing has just handed back.
    event.preventDefault();
    dismiss();
  });
}
