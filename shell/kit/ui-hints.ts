import { closest } from "../../lib/dom/dom";
import { say } from "../../lib/dom/say";
import { passedLimit } from "../../lib/screen/form-fields";

const WIDEST = 280;
const EDGE = 12;
const GAP = 8;

/** A sign that stands for a whole sentence, such as «!», says it to whoever only points at it or comes to it by keyboard. */
const SAYS_AT_ONCE = ".says-hint";

/** One that nobody pressed goes with the pointer or the focus. */
let shown: { anchor: HTMLElement; popover: HTMLElement; isPressed: boolean } | undefined;

function close(): void {
  shown?.popover.remove();
  shown?.anchor.removeAttribute("aria-expanded");
  shown = undefined;
}

function open(anchor: HTMLElement, text = "", isPressed = true): void {
  const popover = document.createElement("div");
  Object.assign(popover, { className: "ui-hint-pop", textContent: text, popover: "manual" });
  popover.setAttribute("role", "status");
  Object.assign(popover.style, { width: "max-content", maxWidth: `${Math.min(WIDEST, innerWidth - 2 * EDGE)}px` });
  // Everything outside an open dialog lies under it and takes no clicks.
  (anchor.closest("dialog") ?? document.body).append(popover);
  popover.showPopover?.();

  const place = anchor.getBoundingClientRect();
  const { width, height } = popover.getBoundingClientRect();
  const centred = place.left + place.width / 2 - width / 2;
  const fitsBelow = place.bottom + GAP + height <= innerHeight - GAP;
  popover.style.left = `${Math.max(EDGE, Math.min(centred, innerWidth - width - EDGE))}px`;
  popover.style.top = `${scrollY + (fitsBelow ? place.bottom + GAP : place.top - GAP - height)}px`;
  if (anchor.matches("[data-hint]")) anchor.setAttribute("aria-expanded", "true");
  // Under a typed number lies the next field, which must take the next press.
  else popover.style.pointerEvents = "none";
  shown = { anchor, popover, isPressed };
}

function onClick(event: MouseEvent): void {
  if (closest(event, ".ui-hint-pop")) return;
  const button = closest(event, "[data-hint]");
  const wasOpen = button === shown?.anchor && shown?.isPressed;
  close();
  if (!button) return;
  // A hint often stands inside a title that folds or sorts.
  event.preventDefault();
  event.stopPropagation();
  if (!wasOpen) open(button, button.dataset.hint);
}

/** A tap points and focuses, too, but it is a press. */
function onApproach(event: Event): void {
  const sign = closest(event, SAYS_AT_ONCE);
  const isAsked = event instanceof PointerEvent ? event.pointerType === "mouse" : sign?.matches(":focus-visible");
  if (shown?.isPressed || sign === (shown?.anchor ?? null) || closest(event, ".ui-hint-pop")) return;
  close();
  if (sign && isAsked) open(sign, sign.dataset.hint, false);
}

/** A number that is too large says so while it is typed, not once a save has refused it or cut it down. */
function onTyped({ target, type }: Event): void {
  if (!(target instanceof HTMLInputElement)) return;
  const limit = type === "input" ? passedLimit(target) : "";
  const said = shown?.anchor === target ? shown.popover.textContent : "";
  if (limit === said) return;
  close();
  if (!limit) return;
  open(target, limit);
  say(limit);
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
  document.addEventListener("input", onTyped);
  document.addEventListener("focusout", onTyped);
  document.addEventListener("keydown", onKey);
  document.addEventListener("scroll", close, true);
}
