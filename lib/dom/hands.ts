/**
 * The person's hands: where they are, what they have pressed last, and what they are typing. Whoever goes by that asks here: lists
 * that stand still, questions that wait, fields that keep what is typed. So all of them know the same.
 *
 * Here it is also decided whether a press or a key counts (`refuse`). One that does not is heard by nobody, whichever file was
 * loaded first: the second tap of an impatient finger, for one, neither opens a record nor passes for a wish to see other rows.
 */
type TextField = HTMLInputElement | HTMLTextAreaElement;

interface Hand {
  /** When the finger or the mouse came down last. */
  pressedAt: number;
  /** A pointer that lies where the page happens to open under it is no hand at work. */
  movedAt: number;
  /**
   * What the finger or the mouse has come to last, and what that is in. A dialog that closes under a resting mouse has been left by
   * nobody: what lies beneath is not aimed at yet.
   */
  place: readonly EventTarget[];
  /** A key was pressed since: then nobody aims with the pointer, wherever it lies. */
  isOnKeys: boolean;
  /** The finger or a button of the mouse is down. */
  isPressing: boolean;
  /** It was a finger that came down last, and no mouse. */
  isFinger: boolean;
  /** By finger. */
  isScrolling: boolean;
}

const now: Hand = {
  pressedAt: Number.NEGATIVE_INFINITY,
  movedAt: Number.NEGATIVE_INFINITY,
  place: [],
  isOnKeys: false,
  isPressing: false,
  isFinger: false,
  isScrolling: false,
};
export const hand: Readonly<Hand> = now;
let isDown = false;

function notePointer(event: Event): void {
  const { type, movementX, movementY, pointerType, buttons, timeStamp } = event as PointerEvent;
  const comesDown = type === "pointerdown";
  now.isPressing = buttons > 0;
  if (comesDown) [now.pressedAt, isDown] = [timeStamp, true];
  if (comesDown) [now.isFinger, now.isScrolling] = [pointerType === "touch", false];
  if (!comesDown && !movementX && !movementY) return;
  now.movedAt = performance.now();
  now.isOnKeys = false;
  // Nobody knows where a finger will tap next.
  if (comesDown || pointerType !== "touch") now.place = event.composedPath();
}

for (const type of ["pointermove", "pointerdown"])
  addEventListener(type, notePointer, { capture: true, passive: true });
for (const type of ["pointerup", "pointercancel"]) addEventListener(type, () => (now.isPressing = false), true);
addEventListener("pointercancel", () => (now.isScrolling = true), true);
addEventListener("keydown", () => (now.isOnKeys = true), true);
// After each tap the browser reports that the finger has left the page.
document.documentElement.addEventListener("pointerleave", ({ pointerType }) => {
  if (pointerType !== "touch") now.place = [];
});
for (const type of ["touchend", "touchcancel"])
  addEventListener(type, () => (now.isScrolling = false), { capture: true, passive: true });
addEventListener(
  "click",
  ({ timeStamp }) => {
    // A screen reader's has no finger.
    if (!isDown) now.pressedAt = timeStamp;
    isDown = false;
  },
  true,
);

/** No hand has come to what opens just now, also where the mouse has rested since it was open for another record. */
export function noteOpening(part: Element): void {
  now.place = now.place.slice(now.place.indexOf(part) + 1);
}

/** Answers whether the event is not to count: it was meant for something else, or comes at a wrong time. */
type Judge = (event: Event) => boolean;

const JUDGED = ["keydown", "mousedown", "click", "drop", "input", "change"] as const;
const judges = new Map<string, Set<Judge>>(JUDGED.map((type) => [type, new Set()]));

export function refuse(types: readonly (typeof JUDGED)[number][], judge: Judge, signal?: AbortSignal): void {
  for (const type of types) {
    judges.get(type)?.add(judge);
    signal?.addEventListener("abort", () => judges.get(type)?.delete(judge));
  }
}

function judgeEvent(event: Event): void {
  if (![...(judges.get(event.type) ?? [])].some((isRefused) => isRefused(event))) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

// Before all that follows, here and elsewhere.
for (const type of JUDGED) addEventListener(type, judgeEvent, true);

// What the person is typing into a field, until they press Enter or leave it. They can be in one at a time.
let field: TextField | undefined;
let before = "";
let isTyped = false;
const typedAt = new WeakMap<EventTarget, number>();

function isTextField(target: EventTarget | null): target is TextField {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}

function noteFirstKey({ target }: Pick<Event, "target">): void {
  if (!isTextField(target) || (isTyped && target === field)) return;
  field = target;
  before = target.value;
  isTyped = false;
}

/** Also called by a field that takes the keys out of the browser's hands, for which no `input` is heard. */
export function noteTyped(target: EventTarget | null): void {
  isTyped ||= target === field;
  if (target) typedAt.set(target, performance.now());
}

export function forgetTyped(target: EventTarget | null): void {
  if (target === field) field = undefined;
}

// A time field tells of a key only once it has taken it, and a phone's keyboard has no keys.
for (const type of ["keydown", "beforeinput"]) addEventListener(type, noteFirstKey, true);
addEventListener("input", ({ target }) => noteTyped(target), true);
addEventListener(
  "keydown",
  ({ key, target, isComposing }) => {
    if (key === "Enter" && !isComposing && target instanceof HTMLInputElement) forgetTyped(target);
  },
  true,
);
// A look into another window is no leaving, though the browser reports a `change` then: the person comes back to the same text.
addEventListener("focusout", ({ target }) => target !== document.activeElement && forgetTyped(target));

/** In place of what stands there, as if the person typed it: the screen hears of it, and Ctrl+Z takes it back. */
export function typeInto(field: TextField, text: string): void {
  noteFirstKey({ target: field });
  field.select();
  document.execCommand(text ? "insertText" : "delete", false, text);
  // A time field takes no text.
  if (field.value === text) return;
  field.value = text;
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

/** What stood in the field before the person began to type there; nothing while they have not. */
export function textBeforeTyping(target: EventTarget | null): string | undefined {
  return isTyped && target === field ? before : undefined;
}

export function hasTypedSince(field: EventTarget, moment: number): boolean {
  return (typedAt.get(field) ?? Number.NEGATIVE_INFINITY) > moment;
}
