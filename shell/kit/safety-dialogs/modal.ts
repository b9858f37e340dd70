import { isBeingAnswered } from "../../../lib/screen/kept-dialogs";

/** The dialog of that id, made at its first use. One whose answer is still being sent keeps what was typed: it may fail. */
export function ownDialog(id: string): HTMLDialogElement {
  const known = document.getElementById(id);
  if (known instanceof HTMLDialogElement) return isBeingAnswered(known) ? ownDialog(`${id}Over`) : known;
  return document.body.appendChild(Object.assign(document.createElement("dialog"), { id }));
}

/**
 * The browser reports a close some time after it happened. When the dialog is open again by then, the report is
 * about an earlier question and must not answer this one.
 */
export function onClosed(dialog: HTMLDialogElement, dismiss: () => void, signal?: AbortSignal): void {
  dialog.addEventListener("close", () => dialog.open || dismiss(), { signal });
}
