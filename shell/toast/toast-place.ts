// No corner is free on every screen, least of all on a phone. So each message takes the highest place, as far
// right as it can, in which it covers no control, no total and no save state; where there is none, it stands over the top bar, whose
// height two lines of it have.
import { findInSight } from "../../lib/dom/in-sight";
import { topDialog } from "../../lib/dom/modal-dialog";

const CONTROLS = 'a[href], button, input, select, textarea, summary, [role="button"]';
/** What a screen is opened for, and what it says itself over the top bar. */
const TOTALS = ".figure, .figure-hero, [data-uncovered]";
/** Also a colleague's value under one's own: a message sends people there. */
const SAVE_STATES = "#saveState, #saveState > span, [data-save-state], .field-theirs";

/** Covering what says that work is unsaved, or the field in use, is worse than covering many a button. */
const PRECIOUS = 20;
/** It says that all is well. */
const CALM = "#saveState:not(.dirty, .save-error, .stale, .on-device)";
/** Nobody who has just done something in a record needs the menu, the search or the bell next: all of them weigh less than a pixel of a row. */
const SPARED = 1e-7;
/** The badge may get longer words while the message shows. */
const BADGE_GROWTH = 80;
const STEP = 8;
const TOP_MARGIN = 4;
const SIDE_MARGIN = 12;

interface Obstacle {
  box: Pick<DOMRect, "left" | "right" | "top" | "bottom">;
  weight: number;
}

/** The field in use. A button that has the focus, such as the one that closes an open menu, is worth no more than others. */
const FIELD_IN_USE = ":is(input, select, textarea, [contenteditable]):focus";

/** Most of a long list is far from the window. One look at a row there is enough for all its controls. */
const ROWS = "article, li, tr";

/** Most controls stand in closed dialogs and on other screens. To ask each for its box takes longer than all the rest. */
const OUT_OF_SIGHT = "[hidden], dialog:not([open])";

function isInWindow({ top, bottom, height }: DOMRect): boolean {
  // What has no box of its own may still hold something that has.
  return !height || (bottom >= 0 && top <= innerHeight);
}

/** Of the field in use, to which a message may have led: without its name nobody knows what to type. */
function boxWithName(element: Element): DOMRect {
  const box = element.getBoundingClientRect();
  const name = element.matches(FIELD_IN_USE) && (element as HTMLInputElement).labels?.[0];
  if (!name) return box;
  const { left, right, top, bottom } = name.getBoundingClientRect();
  const [x, y] = [Math.min(box.left, left), Math.min(box.top, top)];
  return new DOMRect(x, y, Math.max(box.right, right) - x, Math.max(box.bottom, bottom) - y);
}

function obstaclesInView(): Obstacle[] {
  // Nothing behind a modal dialog can be pressed, nor behind a section that covers the page.
  const layer = topDialog() ?? [...document.querySelectorAll(".cold-workspace")].at(-1);
  const rows = new Map<Element | null, boolean>([[null, true]]);
  const covered = `${CONTROLS}, ${TOTALS}, ${SAVE_STATES}`;
  const barEnd = document.querySelector(".topbar")?.getBoundingClientRect().bottom ?? 0;
  return (layer ? [...layer.querySelectorAll(covered)] : findInSight<Element>(covered)).flatMap((element) => {
    if (element.closest(OUT_OF_SIGHT)) return [];
    const row = element.closest(ROWS);
    const isNear = rows.get(row) ?? isInWindow((row ?? element).getBoundingClientRect());
    rows.set(row, isNear);
    // To measure a control in a card far from the window is to lay that card out, one card after another.
    if (!isNear || element.checkVisibility?.({ contentVisibilityAuto: true }) === false) return [];
    const { left, right, top, bottom, width } = boxWithName(element);
    // A list goes on behind the top bar.
    const edge =
      !layer && element.closest("main.screens") && !element.closest("[data-uncovered]") ? Math.max(0, barEnd) : 0;
    if (!width || bottom < edge || top > innerHeight) return [];
    const box = {
      left: element.id === "saveState" ? left - BADGE_GROWTH : left,
      right,
      top: Math.max(top, edge),
      bottom,
    };
    const isPrecious = element.matches(`${SAVE_STATES}, ${FIELD_IN_USE}`) && !element.closest(CALM);
    return { box, weight: isPrecious ? PRECIOUS : element.closest(".topbar") ? SPARED : 1 };
  });
}

function overlap(start: number, length: number, from: number, to: number): number {
  return Math.max(0, Math.min(start + length, to) - Math.max(start, from));
}

interface Place {
  top: number;
  right: number;
}

/**
 * `standing` is kept while nothing has come under the message: it is being read there. From there it goes over the top bar
 * if it can, where it stays while the list is scrolled on.
 */
function freestPlace(width: number, height: number, insetTop: number, standing?: Place): Place {
  const obstacles = obstaclesInView();
  const pageWidth = document.documentElement.clientWidth;
  const isInTheWay = ({ top, right }: Place, { box, weight }: Obstacle) =>
    weight > SPARED &&
    overlap(insetTop + top, height, box.top, box.bottom) > 0 &&
    overlap(pageWidth - right - width, width, box.left, box.right) > 0;
  if (standing && !obstacles.some((obstacle) => isInTheWay(standing, obstacle))) return standing;
  let best = { top: TOP_MARGIN, right: SIDE_MARGIN, covered: Number.POSITIVE_INFINITY };
  for (let top = TOP_MARGIN; insetTop + top + height <= innerHeight; top += STEP) {
    // What a message of this height would cover there, for each pixel of its width.
    const band = obstacles.flatMap(({ box, weight }) => {
      const perPixel = weight * overlap(insetTop + top, height, box.top, box.bottom);
      return perPixel ? { ...box, perPixel } : [];
    });
    for (let right = SIDE_MARGIN; right === SIDE_MARGIN || right + width < pageWidth; right += 2 * STEP) {
      let covered = 0;
      for (const { left, right: end, perPixel } of band) {
        covered += perPixel * overlap(pageWidth - right - width, width, left, end);
        if (covered >= best.covered) break;
      }
      if (covered === 0) return { top, right };
      if (covered < best.covered) best = { top, right, covered };
    }
    if (standing && best.covered < 1) return best;
  }
  return best;
}

/** Answers whether it has left its former place altogether. */
export function placeToast(toast: HTMLElement, isStanding = false): boolean {
  const { style, offsetWidth, offsetHeight, offsetTop } = toast;
  if (!offsetWidth) return false;
  const lengthOf = (name: string, whenUnset: number) => Number.parseFloat(style.getPropertyValue(name)) || whenUnset;
  const standing = { top: lengthOf("--toast-top", TOP_MARGIN), right: lengthOf("--toast-right", SIDE_MARGIN) };
  // What the sheet adds for a phone's notch.
  const insetTop = offsetTop - standing.top;
  const { top, right } = freestPlace(offsetWidth, offsetHeight, insetTop, isStanding ? standing : undefined);
  style.setProperty("--toast-top", `${top}px`);
  style.setProperty("--toast-right", `${right}px`);
  return Math.abs(top - standing.top) >= offsetHeight || Math.abs(right - standing.right) >= offsetWidth;
}
