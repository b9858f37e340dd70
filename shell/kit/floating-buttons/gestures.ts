/*
 * Turns pointer and key events on a launcher into dragging, nudging, resetting or opening the
 * placement menu. A press is remembered at pointerdown and becomes a drag once it has travelled
 * far enough, or opens the menu when a touch or pen is held. `end` then stores or restores the
 * place and calls `settle`. The single `press` is shared by all launchers, so a second one cannot
 * begin before the first has ended.
 */
import { isNarrowScreen } from "../../../lib/dom/dom";
import { type Point, place } from "./geometry";
import type { Launcher } from "./launcher";
import type { PlacementMenu } from "./placement-menu";

interface Press {
  launcher: Launcher;
  pointerId: number;
  pointer: Point;
  /**
   * The launcher's corner at pointerdown. Each move adds the whole travel to it, so that clamping
   * at an edge leaves no lasting offset.
   */
  corner: Point;
  openedMenu: boolean;
}

interface Surroundings {
  menu: PlacementMenu;
  reset(id: string): void;
  /** A launcher has come to rest somewhere else. */
  settle(): void;
}

/** A shorter move is a click with an unsteady hand. */
const DRAG_THRESHOLD = 8;
const HOLD_MS = 550;
/**
 * Counted from the release, since the click of a drag or a long press arrives after it.
 */
const SWALLOW_CLICK_MS = 700;
const KEY_STEPS: Readonly<Record<string, Point>> = {
  ArrowLeft: { left: -16, top: 0 },
  ArrowRight: { left: 16, top: 0 },
  ArrowUp: { left: 0, top: -16 },
  ArrowDown: { left: 0, top: 16 },
};

/** Starts following pointers and answers the function that makes a launcher movable. One drag runs at a time. */
export function startGestures({ menu, reset, settle }: Surroundings): (launcher: Launcher) => void {
  let press: Press | undefined;
  let holdTimer: number | undefined;

  function showMenu(launcher: Launcher): void {
    // The contextmenu event or a key may come before the hold timer, which would otherwise open
    // the menu a second time.
    clearTimeout(holdTimer);
    // Marks the press so that `end` swallows the click that follows the release.
    if (press?.launcher === launcher) press.openedMenu = true;
    menu.show(launcher.element);
  }

  function begin(launcher: Launcher, event: PointerEvent): void {
    if (press || isNarrowScreen() || !event.isPrimary || event.button !== 0) return;
    menu.hide();
    const pointer = { left: event.clientX, top: event.clientY };
    press = { launcher, pointerId: event.pointerId, pointer, corner: launcher.box, openedMenu: false };
    if (event.pointerType !== "mouse") holdTimer = window.setTimeout(() => showMenu(launcher), HOLD_MS);
  }

  function startDrag({ launcher, pointerId }: Press): void {
    // Avoidance ends first, since from here on the pointer decides the place.
    launcher.stopAvoiding();
    clearTimeout(holdTimer);
    menu.hide();
    launcher.dragging = true;
    launcher.element.classList.add("is-floating-drag");
    try {
      launcher.element.setPointerCapture(pointerId);
    } catch {
      // The document's listeners follow the pointer without it.
    }
  }

  function move(event: PointerEvent): void {
    if (press?.pointerId !== event.pointerId) return;
    const { launcher, pointer, corner } = press;
    const [right, down] = [event.clientX - pointer.left, event.clientY - pointer.top];
    if (!launcher.dragging) {
      // Straight-line distance: 6 px right and 6 px down make about 8.5 and start a drag.
      if (Math.hypot(right, down) < DRAG_THRESHOLD) return;
      startDrag(press);
    }
    event.preventDefault();
    place(launcher.element, { left: corner.left + right, top: corner.top + down });
  }

  function end(event: PointerEvent): void {
    // One release can arrive here twice, as pointerup and then as the lost capture. The first
    // clears `press`, so the second stops here.
    if (press?.pointerId !== event.pointerId) return;
    const { launcher, openedMenu } = press;
    const moved = launcher.dragging;
    clearTimeout(holdTimer);
    press = undefined;
    launcher.dragging = false;
    // Only a real pointerup keeps the new place; a cancelled pointer or a lost capture puts the
    // launcher back.
    if (moved && event.type === "pointerup") launcher.storePosition();
    else if (moved) launcher.restore();
    launcher.element.classList.remove("is-floating-drag");
    if (moved || openedMenu) launcher.swallowClicksUntil = performance.now() + SWALLOW_CLICK_MS;
    settle();
  }

  function nudge(launcher: Launcher, step: Point): void {
    launcher.stopAvoiding();
    menu.hide();
    const { left, top } = launcher.box;
    place(launcher.element, { left: left + step.left, top: top + step.top });
    launcher.storePosition();
    settle();
  }

  function handleKey(launcher: Launcher, event: KeyboardEvent): void {
    // Ctrl or Meta held as well leaves the combination to the browser.
    const withAlt = event.altKey && !event.ctrlKey && !event.metaKey;
    const step = KEY_STEPS[event.key];
    if (event.key === "ContextMenu" || (event.key === "F10" && event.shiftKey)) showMenu(launcher);
    else if (withAlt && event.key === "Home") reset(launcher.element.id);
    else if (withAlt && step) nudge(launcher, step);
    else return;
    event.preventDefault();
  }

  // Not passive, because `move` prevents the default during a drag.
  document.addEventListener("pointermove", move, { passive: false });
  // Captured at the document, so that a listener further down that stops the event cannot leave
  // the press open.
  document.addEventListener("pointerup", end, true);
  document.addEventListener("pointercancel", end, true);

  return (launcher) => {
    const { element } = launcher;
    element.addEventListener("pointerdown", (event) => begin(launcher, event));
    // A touch is first captured by the icon inside; that capture's loss bubbles up here and means nothing.
    element.addEventListener("lostpointercapture", (event) => event.target === element && end(event));
    element.addEventListener("keydown", (event) => handleKey(launcher, event));
    element.addEventListener("contextmenu", (event) => {
      // The browser's own menu is suppressed on a narrow screen too, though no placement menu
      // opens there.
      event.preventDefault();
      if (!isNarrowScreen()) showMenu(launcher);
    });
  };
}
