/** The two kinds of the book, and the ways from one to the other: the segment, a swipe and the arrow keys. */
import type { ExpenseKind } from "../../contracts/expenses";
import { closest, isEntryField } from "../../lib/dom/dom";
import { expenseKindOf } from "../../lib/domain/expenses";
import { bindActions } from "../../lib/screen/actions";
import { readStored, writeStored } from "../../lib/storage";
import type { Book } from "./context";

const HINT_KEY = "finbSwitchHint";
/** These scroll sideways or take a touch for themselves. */
const NO_SWIPE =
  ".strip, .board-filters, .pills, .bulk-bar, .tick, .tk-rail, input, textarea, select, [contenteditable], dialog";
/**
 * The finger must go more than 8 px along either axis before a direction is read from it.
 */
const LOCK_PX = 8;
/**
 * The distance needed grows with the drift: 30 px down asks for 39 across, so the floor of 52
 * applies, while 50 px down asks for 65.
 */
const SWIPE = { leastPx: 52, leastSlope: 1.3, mostMs: 800 };

interface Swipe {
  x: number;
  y: number;
  at: number;
  /** Decided by the first movement, and never again. */
  isSideways?: boolean;
}

/** Once on each device. */
export function tellHowToSwitch({ host }: Book): void {
  // The mark is written before the hint is shown. Where it cannot be stored there is no hint, as
  // it would otherwise come back at every call.
  if (readStored(HINT_KEY) || !writeStored(HINT_KEY, "1")) return;
  const byTouch = matchMedia("(pointer: coarse)").matches;
  host.toast(
    byTouch ? "↔ Свайпни влево-вправо — переключишь Расход ⇄ Расход Ад" : "Стрелки ← → переключают Расход ⇄ Расход Ад",
    "info",
  );
}

export function bindKindSwitch(book: Book): void {
  const { host, page } = book;
  const options = { signal: host.signal, passive: true };
  let swipe: Swipe | undefined;

  /** Takes the place of the current history entry: Back leaves the book, however often the kind was changed. */
  function show(kind: ExpenseKind): boolean {
    if (kind === book.kind()) return false;
    const route = kind === "ad" ? "finance-ad" : "finance";
    // `replaceState` fires neither `hashchange` nor `popstate`, so the screen has to be changed by
    // the explicit `navigate`.
    history.replaceState(history.state, "", `#${route}`);
    void host.navigate(route);
    return true;
  }

  function onKey(event: KeyboardEvent): void {
    const { key, altKey, ctrlKey, metaKey, shiftKey, target } = event;
    // Combinations with a modifier are left alone: Alt with an arrow, for one, is Back or Forward
    // in many browsers.
    if (event.defaultPrevented || altKey || ctrlKey || metaKey || shiftKey) return;
    if ((key !== "ArrowLeft" && key !== "ArrowRight") || !book.isOpen() || !book.isBoard()) return;
    if (isEntryField(target) || document.querySelector("dialog[open]")) return;
    // The key loses its usual effect only when the kind did change. ArrowRight on the "ad" kind
    // still scrolls.
    if (show(key === "ArrowRight" ? "ad" : "expense")) event.preventDefault();
  }

  function onTouchStart(event: TouchEvent): void {
    const [touch, second] = event.touches;
    // A second finger fires `touchstart` again with two touches, which drops the swipe already
    // begun.
    const maySwipe = touch && !second && book.isBoard() && !closest(event, NO_SWIPE);
    swipe = maySwipe ? { x: touch.clientX, y: touch.clientY, at: event.timeStamp } : undefined;
  }

  function onTouchMove({ touches: [touch] }: TouchEvent): void {
    if (!swipe || !touch) return;
    const [across, down] = [Math.abs(touch.clientX - swipe.x), Math.abs(touch.clientY - swipe.y)];
    // `??=` keeps the first verdict: 9 px across and 3 down makes it sideways, whatever follows.
    // Equal distances count as not sideways.
    if (Math.max(across, down) > LOCK_PX) swipe.isSideways ??= across > down;
  }

  function onTouchEnd({ changedTouches: [touch], timeStamp }: TouchEvent): void {
    const began = swipe;
    // Cleared before the checks, so that no early return leaves an old start behind.
    swipe = undefined;
    if (!began?.isSideways || !touch || timeStamp - began.at > SWIPE.mostMs) return;
    const [across, down] = [touch.clientX - began.x, Math.abs(touch.clientY - began.y)];
    if (Math.abs(across) < Math.max(SWIPE.leastPx, SWIPE.leastSlope * down)) return;
    // A finger moving left gives "ad", the same kind as ArrowRight.
    if (show(across < 0 ? "ad" : "expense")) navigator.vibrate?.(8);
  }

  bindActions(host, page, { click: { "finb-kind": (kind) => show(expenseKindOf(kind)) } });
  document.addEventListener("keydown", onKey, { signal: host.signal });
  page.addEventListener("touchstart", onTouchStart, options);
  page.addEventListener("touchmove", onTouchMove, options);
  page.addEventListener("touchend", onTouchEnd, options);
}
