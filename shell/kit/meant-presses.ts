/**
 * An impatient finger taps twice. The second tap does nothing if the first one has changed what lies under the finger:
 *
 * - It has closed a sheet: the second tap would press the tab bar or a record beneath.
 * - It has opened a sheet or the next question: the second tap would answer that.
 * - It has taken a row out of the list: the second tap would take the next row.
 *
 * A tap that decides about a record does nothing either if that record has only just come to this place.
 */
import { refuse } from "../../lib/dom/hands";
import { pressedPlace, showNotTaken, wasTooSoon } from "../../lib/dom/not-taken";
import { hasJustMoved } from "../../lib/dom/still-rows";

const CONTROLS = "a, button, input, select, summary, label, [role=button]";
/** Opens a sheet. A photographer opens the next check's as soon as the last one has closed, so these taps count. */
const OPENING = "[aria-haspopup=dialog]";
const ROW = "li, tr, article, figure";
/** Two taps this near to each other are a double tap. */
const NEAR_PX = 20;

interface Press {
  x: number;
  y: number;
  at: number;
  dialog: Element | null;
  /** The list in which the pressed row was, with the number of its rows. */
  list: Element | null | undefined;
  rows: number;
}

let last: Press | undefined;
let closedAt = Number.NEGATIVE_INFINITY;

function isRefused(event: Event): boolean {
  const { clientX, clientY, detail, isTrusted, pointerType, timeStamp } = event as PointerEvent;
  const target = pressedPlace(event as PointerEvent);
  // A key's click has no place.
  if (!isTrusted || !detail || !(target instanceof Element)) return false;
  const control = target.closest(CONTROLS);
  const dialog = target.closest("dialog");
  // For a mouse, the browser itself counts the clicks in `detail`.
  const isSecond = pointerType !== "mouse" || detail > 1;
  // Not for buttons that decide: their rows stay greyed at their places. Nor for those that only fold a row's details.
  const hasTakenRow =
    last?.list &&
    last.list.childElementCount < last.rows &&
    !control?.matches("[data-requires-write], [aria-expanded]");
  const isMeantForFirst =
    last &&
    Math.hypot(clientX - last.x, clientY - last.y) < NEAR_PX &&
    ((((isSecond && last.dialog !== dialog) || hasTakenRow) && wasTooSoon(last.at)) ||
      (last.dialog && (isSecond || last.dialog !== dialog) && !control?.matches(OPENING) && wasTooSoon(closedAt)));
  const isMeantForAnother = control && pointerType !== "mouse" && hasJustMoved(control);
  if (!control || !(isMeantForFirst || isMeantForAnother)) {
    const list = target.closest(ROW)?.parentElement;
    last = { x: clientX, y: clientY, at: timeStamp, dialog, list, rows: list?.childElementCount ?? 0 };
    closedAt = Number.NEGATIVE_INFINITY;
    return false;
  }
  showNotTaken(control);
  return true;
}

refuse(["click"], isRefused);
addEventListener(
  "close",
  ({ target, timeStamp }) => {
    if (target === last?.dialog) closedAt = timeStamp;
  },
  true,
);
