/**
 * An impatient finger taps twice. The second tap does nothing if the first one has changed what lies under the finger:
 *
 * - It has closed a sheet: the second tap would press the tab bar or a record beneath.
 * - It has opened a sheet or the next question: the second tap would answer that.
 * - It has taken a row out of the list: the second tap would take the next row.
 * - It has put the caret into a field, say of the shift that it has added: the second tap would take it out again.
 */
import { closest } from "../../lib/dom/dom";
import { refuse } from "../../lib/dom/hands";
import { pressedPlace, refusePress, showNotTaken, wasTooSoon } from "../../lib/dom/not-taken";
import { RECORD } from "../../lib/dom/row-name";

/** A phone's menu lies over the page as a dialog does. */
const SHEET = "dialog, .sidebar.mobile-open";
const CONTROLS = "a, button, input, select, summary, label, [role=button]";
/** Opens a sheet. A photographer opens the next check's as soon as the last one has closed, so these taps count. */
const OPENING = "[aria-haspopup=dialog]";
const WITH_CARET = "textarea, input:not([type=checkbox], [type=radio])";
const ROW = "li, tr, article, figure";
/** Two taps this near to each other are a double tap. */
const NEAR_PX = 20;

interface Press {
  x: number;
  y: number;
  at: number;
  sheet: Element | null;
  /** The list in which the pressed row was, with the number of its rows. */
  list: Element | null | undefined;
  rows: number;
}

let last: Press | undefined;
let closedAt = Number.NEGATIVE_INFINITY;

refusePress((control, { clientX, clientY }) => {
  if (!last || Math.hypot(clientX - last.x, clientY - last.y) >= NEAR_PX) return false;
  // Buttons that decide about a record leave its row greyed at its place, and those that fold a row's details take none away.
  const isOfRecord = control.closest(ROW)?.matches(RECORD) && control.matches("[data-requires-write]");
  const isHarmless = isOfRecord || control.matches("[aria-expanded]");
  const hasTakenRow = last.list && last.list.childElementCount < last.rows && !isHarmless;
  const isElsewhere = last.sheet !== control.closest(SHEET);
  const isAfterSheet = last.sheet !== null && !control.matches(OPENING) && wasTooSoon(closedAt);
  return ((isElsewhere || hasTakenRow) && wasTooSoon(last.at)) || isAfterSheet;
});
addEventListener(
  "click",
  (event) => {
    const target = pressedPlace(event);
    if (!event.isTrusted || !event.detail || !(target instanceof Element)) return;
    const list = target.closest(ROW)?.parentElement;
    const { clientX: x, clientY: y, timeStamp: at } = event;
    last = { x, y, at, sheet: target.closest(SHEET), list, rows: list?.childElementCount ?? 0 };
    closedAt = Number.NEGATIVE_INFINITY;
  },
  true,
);

/** What the first of several quick presses has met. */
let firstPlace: Element | undefined;
let takesCaretAway = false;

// A button that leaves the caret where it is, such as «Далее» above a phone's keyboard, hears of no `mousedown`.
refuse(["mousedown"], (event) => {
  const { target, detail } = event as MouseEvent;
  if (!(target instanceof Element)) return false;
  const place = target.closest(CONTROLS) ?? target;
  if (detail === 1) firstPlace = place;
  const field = document.activeElement;
  // Whoever presses the same button twice, say to add two rows, means both.
  takesCaretAway = detail > 1 && place !== firstPlace && field?.matches(WITH_CARET) === true && !field.contains(target);
  return takesCaretAway;
});
refuse(["click"], (event) => {
  const isRefused = takesCaretAway;
  takesCaretAway = false;
  if (isRefused) showNotTaken(closest(event, CONTROLS));
  return isRefused;
});
addEventListener(
  "close",
  ({ target, timeStamp }) => {
    if (target === last?.sheet) closedAt = timeStamp;
  },
  true,
);
