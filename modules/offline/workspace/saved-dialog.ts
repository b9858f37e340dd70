import { errorMessage } from "../../../lib/parse";
import "./saved-dialog.css";

/** What the dialogs of saved data have in common: «Работа без связи», and that of tasks and documents. */

export interface SavedVisit {
  /** Ends with the dialog, and stays for what the dialog starts. */
  readonly life: AbortController;
  /** False once it is closed, or somebody else is acting. */
  current(): boolean;
}

/** The same person with the same rights, and offline access left on. Taken before an opener's first wait. */
export function captureAccess(): () => boolean {
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const isSamePerson = globalThis.TarkelOfflineOperations?.guard() ?? (() => false);
  return () => isAccessOn() && isSamePerson();
}

/** Begins when the dialog opens. `close` is called as soon as the access has ended; it must end `life`. */
export function beginVisit(dialog: HTMLDialogElement, holds: () => boolean, close: () => void): SavedVisit {
  const life = new AbortController();
  const { signal } = life;
  const current = () => !signal.aborted && dialog.open && holds();
  for (const type of ["tarkel:account-changing", "tarkel:offline-access-paused"]) {
    addEventListener(type, close, { signal });
  }
  for (const type of ["tarkel:offline-reads-invalidated", "tarkel:offline-preference-changed"]) {
    addEventListener(type, () => current() || close(), { signal });
  }
  return { life, current };
}

/** Closes the dialog once the other work is open, or says why it is not. */
export async function leaveFor(
  visit: Pick<SavedVisit, "current"> & { message(text: string): void; close(): void },
  open: () => unknown,
  otherwise = "",
): Promise<void> {
  try {
    const isOpen = await open();
    if (!visit.current()) return;
    if (isOpen) visit.close();
    else if (otherwise) visit.message(otherwise);
  } catch (error) {
    if (visit.current()) visit.message(errorMessage(error));
  }
}
