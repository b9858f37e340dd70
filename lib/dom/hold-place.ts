import { controlsOf, isEntryField, isRendered } from "./dom";

/** The focus stays within the screen or the dialog in which it was. */
const BORDERS = "[data-route-page], dialog";
/** A list's record. */
const ROW = ":is([role=group], article, li, tr)[data-key]";
/** Controls that may get the focus unasked: one press too many on them does no harm. A link to a phone number would call. */
const HARMLESS =
  ":is(a[href^='#'], summary, [type=checkbox], [aria-expanded], [aria-pressed], [aria-selected], [aria-current], [data-dialog-dismiss]):not([data-requires-write])";
/** The return value of a dialog that has done what it was opened for. */
export const WORK_DONE = "done";

function centreOf(element: Element): DOMPoint {
  const { x, y, width, height } = element.getBoundingClientRect();
  return new DOMPoint(x + width / 2, y + height / 2);
}

/** The first that takes the focus: the entries of a folded menu are among them, and don't. */
function focusFirst(controls: readonly HTMLElement[]): void {
  for (const control of controls) {
    control.focus({ preventScroll: true });
    if (document.activeElement === control) return;
  }
}

export function takesFocus(element: Element | null): boolean {
  return element !== document.body && isRendered(element) && !element?.matches(":disabled");
}

/** Gives the focus to a card or row itself: Enter does nothing there, and Tab leads to its first control. */
export function focusWhole(place: HTMLElement): boolean {
  if (!place.hasAttribute("tabindex")) {
    place.tabIndex = -1;
    place.addEventListener("blur", () => place.removeAttribute("tabindex"), { once: true });
  }
  place.focus({ preventScroll: true });
  return document.activeElement === place;
}

const rowsOf = (list?: Element | null) => [...(list?.querySelectorAll<HTMLElement>(`:scope > ${ROW}`) ?? [])];
const isAtHand = (row: Element) => isRendered(row) && !row.closest("[inert]");

/** While `place` has the focus, Tab leads back to the control in which the person was. */
function leadTabTo(control: HTMLElement, place: HTMLElement): void {
  function lead(event: KeyboardEvent): void {
    if (event.key !== "Tab" || event.shiftKey || event.target !== place || !takesFocus(control)) return;
    event.preventDefault();
    control.focus();
  }
  place.addEventListener("keydown", lead);
  place.addEventListener("blur", () => place.removeEventListener("keydown", lead), { once: true });
}

/**
 * For work that may take the focused control off the page, such as the last tick, with which the bar of bulk actions goes:
 *
 *   const giveBack = holdPlace();
 *   repaint();
 *   giveBack();
 *
 * The focus goes back to the control. If that is gone, it goes to the next row, else to the nearest harmless control, else to
 * what the control stood in. If the focus is somewhere else by then, it stays there.
 *
 * `giveBack(true)` says that the control has done its work, such as «Выплатить». One Enter too many would now pay the person
 * again. So the focus goes to the card around the button, from which Tab leads back to it.
 */
export function holdPlace(held = document.activeElement): (isDone?: boolean) => void {
  if (!held || held === document.body) return () => {};
  const centre = centreOf(held);
  const around: HTMLElement[] = [];
  let place = held.parentElement;
  for (; place && place !== document.body && !around.at(-1)?.matches(BORDERS); place = place.parentElement) {
    around.push(place);
  }

  const row = held.closest<HTMLElement>(ROW);
  const list = row?.parentElement;
  const rows = rowsOf(list);

  /** The row after it, else the one before it, else one that has come since. */
  function nextRow(): HTMLElement | undefined {
    const index = row ? rows.indexOf(row) : -1;
    return [...rows.slice(index + 1), ...rows.slice(0, index).reverse(), ...rowsOf(list)].find(isAtHand);
  }

  return (isDone = false) => {
    const { activeElement } = document;
    const isElsewhere = takesFocus(activeElement);
    const isSpent = isDone && !isEntryField(held) && !held.matches(HARMLESS);
    const isOwn = takesFocus(held) && (!isElsewhere || activeElement === held);
    const whole = isSpent && isOwn && around.find(focusWhole);
    if (whole && held instanceof HTMLElement) return leadTabTo(held, whole);
    if (isElsewhere) return;
    if (held instanceof HTMLElement && takesFocus(held)) return held.focus({ preventScroll: true });
    // From a row that has gone the focus moves to the next row itself, and to none of its buttons.
    const next = row && !isAtHand(row) && nextRow();
    if (next && focusWhole(next)) return;
    const distance = (control: Element) => {
      const { x, y } = centreOf(control);
      return Math.hypot(x - centre.x, y - centre.y);
    };
    const places = around.filter(isRendered);
    for (const place of places) {
      const controls = controlsOf(place)
        .filter((control) => control.matches(HARMLESS))
        .map((control) => ({ control, away: distance(control) }))
        .filter(({ away }) => away < innerHeight)
        .sort((one, other) => one.away - other.away);
      focusFirst(controls.map(({ control }) => control));
      if (takesFocus(document.activeElement) || (place === row && focusWhole(row))) return;
    }
    places.find((place) => controlsOf(place).length && focusWhole(place));
  };
}
