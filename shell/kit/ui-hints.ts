import { closest } from "../../lib/dom/dom";

const WIDEST = 280;
const EDGE = 12;
const GAP = 8;

/** A sign that stands for a whole sentence, such as «!», says it to whoever only points at it or comes to it by keyboard. */
const SAYS_AT_ONCE = ".says-hint";

/** One that nobody pressed goes with the pointer or the focus. */
let shown: { button: HTMLElement; popover: HTMLElement; isPressed: boolean } | undefined;

function close(): void {
  shown?.popover.remove();
  shown?.button.removeAttribute("aria-expanded");
  shown = undefined;
}

function open(button: HTMLElement, isPressed: boolean): void {
  const width = Math.min(WIDEST, innerWidth - 2 * EDGE);
  const popover = document.createElement("div");
  Object.assign(popover, { className: "ui-hint-pop", textContent: button.dataset.hint, popover: "manual" });
  popover.setAttribute("role", "status");
  popover.style.width = `${width}px`;
  // Everything outside an open dialog lies under it and takes no clicks.
  (button.closest("dialog") ?? document.body).append(popover);
  popover.showPopover?.();

  const anchor = button.getBoundingClientRect();
  const height = popover.offsetHeight;
  const centred = anchor.left + anchor.width / 2 - width / 2;
  const fitsBelow = anchor.bottom + GAP + height <= innerHeight - GAP;
  popover.style.left = `${Math.max(EDGE, Math.min(centred, innerWidth - width - EDGE))}px`;
  popover.style.top = `${scrollY + (fitsBelow ? anchor.bottom + GAP : anchor.top - GAP - height)}px`;
  button.setAttribute("aria-expanded", "true");
  shown = { button, popover, isPressed };
}

function onClick(event: MouseEvent): void {
  if (closest(event, ".ui-hint-pop")) return;
  const button = closest(event, "[data-hint]");
  const wasOpen = button === shown?.button && shown?.isPressed;
  close();
  if (!button) return;
  // A hint often stands inside a title that folds or sorts.
  event.preventDefault();
  event.stopPropagation();
  if (!wasOpen) open(button, true);
}

/** A tap points and focuses, too, but it is a press. */
function onApproach(event: Event): void {
  const sign = closest(event, SAYS_AT_ONCE);
  const isAsked = event instanceof PointerEvent ? event.pointerType === "mouse" : sign?.matches(":focus-visible");
  if (shown?.isPressed || sign === (shown?.button ?? null) || closest(event, ".ui-hint-pop")) return;
  close();
  if (sign && isAsked) open(sign, false);
}

function onKey(event: KeyboardEvent): void {
  if (event.key !== "Escape" || !shown) return;
  event.preventDefault();
  close();
}

/** Safe to repeat: the page keeps one listener of each function. */
export function bindUiHints(): void {
  document.addEventListener("click", onClick, true);
  document.addEventListener("pointerover", onApproach);
  document.addEventListener("focusin", onApproach);
  document.addEventListener("keydown", onKey);
  document.addEventListener("scroll", close, true);
}
