// On a phone a drawer follows a swipe from the left edge, and back. Anything that owns its own gestures wins.
import { isRendered } from "./dom";
import { HORIZONTAL_DOMINANCE, LOCK_AFTER_PX, LONGEST_MS, SHORTEST_PX } from "./swipe";

interface SwipedDrawer {
  shell: HTMLElement;
  sidebar: Element;
  isOpen(): boolean;
  setOpen(open: boolean): void;
  /** Whether the window is one in which the sidebar is a drawer. */
  isNarrow(): boolean;
  /** Empty where nobody may use the drawer. A swipe counts only if it ends in the context in which it began. */
  context(): string;
  signal?: AbortSignal;
}

/** The outermost 8 px belong to the phone's own back gesture. */
const OPENING_BAND = { from: 8, to: 24 };

const OVERLAYS = `dialog, [popover]:not(#toast), [role="dialog"], [role="menu"], [class*="popover"], .colcfg-pop,
  .tarkel-floating-menu, .sidebar-city-menu, .city-switcher-menu`;
const OWN_INPUT = `input, textarea, select, [contenteditable]:not([contenteditable="false"]), [role="slider"], .slider,
  [draggable="true"], [aria-grabbed], [data-drag-handle]`;

interface Gesture {
  start: Touch;
  target: Element;
  at: number;
  context: string;
  wasOpen: boolean;
  locked: boolean;
}

function ownsHorizontalGesture(element: Element): boolean {
  const { overflowX, touchAction, cursor } = getComputedStyle(element);
  const scrolls = /auto|scroll/.test(overflowX) && element.scrollWidth > element.clientWidth;
  return scrolls || /^(none|pan-x)/.test(touchAction) || cursor.startsWith("grab");
}

function isBlocked(target: Element, { shell, sidebar }: SwipedDrawer): boolean {
  // An open drawer may itself have the role of a dialog.
  const overlays = [...document.querySelectorAll(OVERLAYS)].filter((overlay) => overlay !== sidebar);
  if (target.closest(OWN_INPUT) || overlays.some((overlay) => overlay.contains(target) || isRendered(overlay)))
    return true;
  for (let element: Element | null = target; element && shell.contains(element); element = element.parentElement) {
    if (ownsHorizontalGesture(element)) return true;
  }
  return false;
}

/** How far the finger went the way that moves the menu, and how far up or down. */
function travelOf({ start, wasOpen }: Gesture, touch: Touch) {
  const forward = (touch.clientX - start.clientX) * (wasOpen ? -1 : 1);
  const aside = Math.abs(touch.clientY - start.clientY);
  return { forward, aside, isHorizontal: Math.abs(forward) >= HORIZONTAL_DOMINANCE * aside };
}

export function bindDrawerSwipes(drawer: SwipedDrawer): void {
  const { shell, sidebar, isOpen, setOpen, isNarrow, signal } = drawer;
  if (shell.dataset.menuSwipeBound) return;
  shell.dataset.menuSwipeBound = "1";
  let pending: Gesture | undefined;
  /** A swipe that began on a menu entry must not follow its link as well. */
  let swallowed: { target: Element; until: number } | undefined;

  function reset(): void {
    pending = undefined;
    swallowed = undefined;
  }

  const begin = ({ touches, target, defaultPrevented }: TouchEvent) => {
    reset();
    const start = touches[0];
    if (defaultPrevented || !start || touches.length > 1 || !(target instanceof Element)) return;
    const inBand = start.clientX >= OPENING_BAND.from && start.clientX <= OPENING_BAND.to;
    if (isOpen() ? !sidebar.contains(target) : !inBand) return;
    const context = drawer.context();
    if (!context || !isNarrow() || isBlocked(target, drawer)) return;
    pending = { start, target, context, at: Date.now(), wasOpen: isOpen(), locked: false };
  };

  const move = ({ touches }: TouchEvent) => {
    if (!pending) return;
    const touch = touches[0];
    if (touches.length > 1 || touch?.identifier !== pending.start.identifier || isOpen() !== pending.wasOpen)
      return reset();
    const { forward, aside, isHorizontal } = travelOf(pending, touch);
    if (aside > LOCK_AFTER_PX && !isHorizontal) return reset();
    if (pending.locked || Math.abs(forward) <= LOCK_AFTER_PX) return;
    if (!isHorizontal || forward < 0) return reset();
    pending.locked = true;
  };

  const end = (event: TouchEvent) => {
    const gesture = pending;
    const touch = event.changedTouches[0];
    pending = undefined;
    if (!gesture?.locked || event.defaultPrevented || event.touches.length || event.changedTouches.length > 1) return;
    if (touch?.identifier !== gesture.start.identifier || isOpen() !== gesture.wasOpen) return;
    if (drawer.context() !== gesture.context || isBlocked(gesture.target, drawer)) return;
    const { forward, isHorizontal } = travelOf(gesture, touch);
    if (Date.now() - gesture.at > LONGEST_MS || forward < SHORTEST_PX || !isHorizontal) return;
    if (event.cancelable) event.preventDefault();
    // The hiring screens swipe too; one touch does one thing.
    event.stopPropagation();
    setOpen(!gesture.wasOpen);
    if (gesture.wasOpen) swallowed = { target: gesture.target, until: Date.now() + LONGEST_MS };
  };

  function swallowClick(event: MouseEvent): void {
    const armed = swallowed;
    swallowed = undefined;
    const isByPointer = event.detail > 0;
    if (!armed || Date.now() > armed.until || !isByPointer || !(event.target instanceof Node)) return;
    if (!armed.target.contains(event.target) && !event.target.contains(armed.target)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  const leaveLostContext = () => {
    pending = undefined;
    if ((!isOpen() && !swallowed) || drawer.context()) return;
    reset();
    if (isOpen()) setOpen(false);
  };

  shell.addEventListener("touchstart", begin, { passive: true, signal });
  shell.addEventListener("touchmove", move, { passive: true, signal });
  shell.addEventListener("touchend", end, { capture: true, passive: false, signal });
  shell.addEventListener("click", swallowClick, { capture: true, signal });
  for (const type of ["touchcancel", "contextmenu", "hashchange", "visibilitychange", "resize"])
    addEventListener(type, reset, { signal });
  addEventListener("resize", () => isNarrow() || setOpen(false), { signal });
  const watcher = new MutationObserver(leaveLostContext);
  watcher.observe(shell, { attributeFilter: ["hidden", "inert"] });
  watcher.observe(document.body, { attributeFilter: ["class"] });
  signal?.addEventListener("abort", () => {
    watcher.disconnect();
    delete shell.dataset.menuSwipeBound;
  });
}
