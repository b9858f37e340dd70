import { controlsOf, isRendered } from "./dom";

/** Nobody looks for the focus beyond the screen or the dialog in which it was. */
const BORDERS = "[data-route-page], dialog, body";
/** What one press too many does no harm to. A text field would bring up a phone's keyboard. */
const HARMLESS =
  "a, [type=checkbox], [aria-expanded], [aria-pressed], [aria-selected], [aria-current], [data-dialog-dismiss]";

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

/**
 * For work that may take the focused control off the page, as a bar goes with its last tick. The answer, called afterwards,
 * gives the focus back, or to the nearest control that only shows or chooses; it does nothing when the focus is somewhere
 * by then.
 */
export function holdPlace(held = document.activeElement): () => void {
  if (!held || held === document.body) return () => {};
  const centre = centreOf(held);
  const around: Element[] = [];
  for (let place = held.parentElement; place && !around.at(-1)?.matches(BORDERS); place = place.parentElement) {
    around.push(place);
  }

  return () => {
    if (takesFocus(document.activeElement)) return;
    if (held instanceof HTMLElement && takesFocus(held)) return held.focus({ preventScroll: true });
    const distance = (control: Element) => {
      const { x, y } = centreOf(control);
      return Math.hypot(x - centre.x, y - centre.y);
    };
    for (const place of around) {
      if (place === document.body || !isRendered(place)) continue;
      const controls = controlsOf(place)
        .filter((control) => control.matches(HARMLESS))
        .map((control) => ({ control, away: distance(control) }))
        .sort((one, other) => one.away - other.away);
      focusFirst(controls.map(({ control }) => control));
      if (takesFocus(document.activeElement)) return;
    }
  };
}
