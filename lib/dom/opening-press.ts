import { AIM_MS, closest } from "./dom";
import { hand } from "./hands";
import { showNotTaken } from "./not-taken";

/**
 * What opened a dialog may go on after it is open: a held or a second Enter, the second half of a double click. Until a key or a
 * press of the person's own has come, none of these presses anything there or takes the focus out of its fields; an Enter only
 * before anybody could have read what it would do, and only if the hand was on the keys already: whoever has clicked and then reaches
 * for Enter means it. The button shows that it has not taken the press. Typing is never held back.
 */
export function ignoreOpeningPress(dialog: HTMLDialogElement, signal?: AbortSignal): void {
  let openedAt: number | undefined;
  let isOpenedByKey = false;
  let hasOwnPress = false;

  /** A key's click, which is also what Enter in a field makes of itself, has no count. A script's is nobody's. */
  const isUnread = ({ detail, isTrusted, timeStamp }: MouseEvent) =>
    isOpenedByKey && detail === 0 && isTrusted && timeStamp - (openedAt ?? timeStamp) < AIM_MS;

  function pressed(event: MouseEvent): void {
    if (!hasOwnPress && (event.detail > 1 || isUnread(event))) {
      showNotTaken(closest(event, "button"));
      event.preventDefault();
      event.stopImmediatePropagation();
    } else hasOwnPress = true;
  }

  function typed(event: KeyboardEvent): void {
    if (!["Enter", " "].includes(event.key)) hasOwnPress = true;
    else if (event.repeat && event.key === "Enter" && !closest(event, "textarea")) event.preventDefault();
  }

  /** The browser tells of it late: by then it may be open for the next record or question. The focus leaves it at once. */
  function closed(): void {
    if (!dialog.open) [openedAt, hasOwnPress] = [undefined, false];
  }

  function opened({ timeStamp }: Event): void {
    if (openedAt === undefined) [openedAt, isOpenedByKey] = [timeStamp, hand.isOnKeys];
  }

  dialog.addEventListener("focusin", opened, { signal });
  for (const type of ["mousedown", "click"] as const) dialog.addEventListener(type, pressed, { signal, capture: true });
  dialog.addEventListener("keydown", typed, { signal });
  // Pasted, or said to the phone.
  dialog.addEventListener("input", () => (hasOwnPress = true), { signal });
  for (const type of ["focusout", "close"]) dialog.addEventListener(type, closed, { signal });
}
