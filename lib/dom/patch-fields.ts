import { forgetTyped, textBeforeTyping } from "./hands";

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** Kept on a focused control that has a newer value to show: the `AbortController` of the wait until the person leaves it. */
const WAITING = Symbol.for("tarkel.waiting-value");

export function isControl(node: unknown): node is Control {
  return node instanceof HTMLInputElement || node instanceof HTMLSelectElement || node instanceof HTMLTextAreaElement;
}

function isTickBox(control: Control): control is HTMLInputElement {
  return control.type === "checkbox" || control.type === "radio";
}

/** The drop-down list in which something has just been chosen. It still has the focus, but stands open no more. */
let shut: EventTarget | null = null;
addEventListener("change", ({ target }) => (shut = target), true);
for (const type of ["pointerdown", "keydown"])
  addEventListener(type, ({ target }) => (shut = shut === target ? null : shut), true);

/** The option that the markup names. Without one a list begins with its first. */
const chosenIn = (list: HTMLSelectElement) => list.querySelector<HTMLOptionElement>("option[selected]");

/** The value that the markup gave, whatever has been typed or chosen since. */
function drawnValue(control: Control): string {
  if (!(control instanceof HTMLSelectElement)) return control.defaultValue;
  return (chosenIn(control) ?? control.options[0])?.value ?? "";
}

/** Nobody has typed in it or chosen anything since it was drawn. */
export function isUntouched(control: Control): boolean {
  return isTickBox(control) ? control.checked === control.defaultChecked : control.value === drawnValue(control);
}

/** What stands in the control has been saved, and counts as drawn from now on. */
export function takeAsDrawn(control: Control): void {
  if (isTickBox(control)) control.defaultChecked = control.checked;
  else if (!(control instanceof HTMLSelectElement)) control.defaultValue = control.value;
  else for (const option of control.options) option.toggleAttribute("selected", option.selected);
}

function stopWaiting(control: Control): void {
  const waiting: AbortController | undefined = Reflect.get(control, WAITING);
  waiting?.abort();
  Reflect.deleteProperty(control, WAITING);
}

/** Also a shut list whose choice is not drawn yet: the answer to an earlier choice may come first, and must not show there. */
function isInHand(control: Control): boolean {
  const isShut = control instanceof HTMLSelectElement && control === shut;
  return control === document.activeElement && !(isShut && isUntouched(control));
}

/** Makes the control show what the markup says, also while it has the focus. */
export function showDrawnValue(control: Control): void {
  stopWaiting(control);
  if (isTickBox(control)) control.checked = control.defaultChecked;
  else if (control.value !== drawnValue(control)) {
    // If the old value was selected, to be typed over, so is the new one.
    const isAllSelected = control === document.activeElement && String(getSelection()) === control.value;
    control.value = drawnValue(control);
    if (isAllSelected && control instanceof HTMLInputElement) control.select();
    forgetTyped(control);
  }
}

export function hasWaitingValue(control: Control): boolean {
  return WAITING in control;
}

/**
 * The control shows its new value when the person leaves it, unless they have typed something over the `settled` one. The value
 * has to be there before the screen hears `change`, or the screen would save the old text over it.
 */
function showOnLeaving(control: Control, settled: string): void {
  if (hasWaitingValue(control)) return;
  const waiting = new AbortController();
  Reflect.set(control, WAITING, waiting);
  for (const type of ["change", "blur"]) {
    const settle = (event: Event) => {
      if (event.target !== control && control.isConnected) return;
      // A list tells of a `change` only if somebody has chosen, even if it is what stood there before.
      const isChosen = event.type === "change" && control instanceof HTMLSelectElement;
      if (control.value === settled && !isChosen) showDrawnValue(control);
      else stopWaiting(control);
    };
    addEventListener(type, settle, { capture: true, signal: waiting.signal });
  }
}

/** For a write that was refused: `showDrawnValue`, except where the person is typing the next value already. */
export function restoreValue(control: Control): void {
  const settled = textBeforeTyping(control);
  if (settled === undefined) showDrawnValue(control);
  else showOnLeaving(control, settled);
}

/** Tells which record's tick it is, for lists without keys. */
function marksOf(box: Element): string {
  const names = box.getAttributeNames().filter((name) => /^(name|value|data-.*)$/.test(name));
  return names.map((name) => `${name}=${box.getAttribute(name)}`).join();
}

/** As `holdValue`. If a box was disabled while its write ran, and is enabled again with the old mark, the write was refused. */
function holdTick(box: HTMLInputElement): () => void {
  const { defaultChecked, disabled } = box;
  const marks = marksOf(box);
  return () => {
    const isRefused = disabled && !box.disabled;
    if (box.defaultChecked !== defaultChecked || isRefused || marks !== marksOf(box)) showDrawnValue(box);
  };
}

/** As `holdValue`. The choice stays while other options come and go. */
function holdChoice(list: HTMLSelectElement): () => void {
  const shown = list.value;
  const [namedBefore, drawnBefore] = [chosenIn(list)?.value, drawnValue(list)];
  const isChosen = shown !== drawnBefore;
  const isHeld = isInHand(list);

  return () => {
    const drawn = drawnValue(list);
    const isSame = drawn === drawnBefore || chosenIn(list)?.value === namedBefore;
    if (!isSame && !isHeld) return showDrawnValue(list);
    if (list.value !== shown) list.value = shown;
    // The chosen option is gone. An empty list is better than the first option, which may be another person's name.
    if (list.selectedIndex < 0 && isChosen) list.value = "";
    else if (list.selectedIndex < 0) showDrawnValue(list);
    else if (!isSame && drawn !== shown) showOnLeaving(list, shown);
  };
}

/** For a list whose own options are all that is painted. */
export function holdOptions(host: Element): (() => void) | undefined {
  return host instanceof HTMLSelectElement ? holdChoice(host) : undefined;
}

/** Called before a control is patched; the answer is called afterwards and decides what the control shows. */
export function holdValue(control: Control): () => void {
  if (isTickBox(control)) return holdTick(control);
  if (control instanceof HTMLSelectElement) return holdChoice(control);
  const shown = control.value;
  const drawnBefore = drawnValue(control);
  const focused = isInHand(control);
  // The value before the person began to type: if it still stands there when they leave, they have typed nothing.
  const settled = shown === drawnBefore ? shown : (textBeforeTyping(control) ?? shown);
  // An untouched text field follows its attribute, and would change under the caret. After this assignment it does not.
  if (focused && shown === drawnBefore) control.value = shown;

  return () => {
    if (focused && control.value !== shown) control.value = shown;
    const drawn = drawnValue(control);
    if (drawn === drawnBefore) return;
    if (focused && drawn !== shown) showOnLeaving(control, settled);
    else showDrawnValue(control);
  };
}
