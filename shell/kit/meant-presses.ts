// An impatient finger taps twice. Where the first tap has closed its sheet, the second one would land on what stood beneath: it
// would leave the screen by the tab bar, or decide about a record. Where the first has opened a sheet, or the next question stands in
// the sheet's place, the second would answer that. Where the first has taken a row away, the second would take the next one. It was
// meant for what the first one has pressed, and does nothing. Nor does a tap that decides about a record which has only just come to
// that place.
import { refuse } from "../../lib/dom/hands";
import { pressedPlace, showNotTaken, wasTooSoon } from "../../lib/dom/not-taken";
import { hasJustMoved } from "../../lib/dom/still-rows";

const CONTROLS = "a, button, input, select, summary, label, [role=button]";
/** Whoever enters one check after the other opens the next sheet as soon as the last one has closed. */
const OPENING = "[aria-haspopup=dialog]";
const ROW = "li, tr, article, figure";
/** A finger that taps twice comes as near as that. */
const NEAR_PX = 20;

interface Press {
  x: number;
  y: number;
  at: number;
  dialog: Element | null;
  /** In which the row was, and how many it had. */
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
  // Of a mouse the browser tells by itself whether a click is the second of a double one.
  const isSecond = pointerType !== "mouse" || detail > 1;
  // Rows that are decided about keep their places by themselves, and what folds a row's details takes none.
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
