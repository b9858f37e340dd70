import { controlsOf, isEntryField, isRendered } from "./dom";

/** Nobody looks for the focus beyond the screen or the dialog in which it was. */
const BORDERS = "[data-route-page], dialog";
/** A list's record. */
const ROW = ":is([role=group], article, li, tr)[data-key]";
/** What one press too many does no harm to. A text field would bring up a phone's keyboard, and another person's link call them. */
const HARMLESS =
  ":is(a[href^='#'], summary, [type=checkbox], [aria-expanded], [aria-pressed], [aria-selected], [aria-current], [data-dialog-dismiss]):not([data-requires-write])";
/** The return value of a dialog that has done what it was opened for. */
export const WORK_DONE = "done";

function centreOf(element: Element): DOMPoint {
  const { x, y, width, height } = element.getBoundingClientRect();
  return new DOMPoint(x + width / 2, y + height / 2);
}

/** Those of a folded menu stand there too, but refuse the focus. */
function focusFirst(controls: readonly HTMLElement[]): void {
  for (const control of controls) {
    control.focus({ preventScroll: true });
    if (document.activeElement === control) return;
  }
}

export function takesFocus(element: Element | null): boolean {
  return element !== document.body && isRendered(element) && !element?.matches(":disabled");
}

/** The next Tab leads to its first control, and an Enter does nothing. Answers whether it has the focus. */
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

/** The next Tab goes on from where the person was, and not from the first control beside it. */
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
 * For work that may take the focused control off the page, as a bar goes with its last tick. The answer, called afterwards,
 * gives the focus back, or to the nearest control that only shows or chooses. Where none is near, what the control stood in
 * has it, so that Tab goes on from there. It does nothing when the focus is somewhere by then. Told that the control's work is
 * done, it gives the focus to what the control stands in: one Enter too many would begin the work anew, and pay somebody the
 * rest of their money. A Tab leads back to the control.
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

  /** What came after it, else before it, else what has taken its place since. */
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
    // A record that was decided leads to the next one, and to none of its controls.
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
