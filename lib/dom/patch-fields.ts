import { forgetTyped, textBeforeTyping } from "./hands";

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** On a focused control whose drawn value has moved on: ends the wait for the focus to leave. */
const WAITING = Symbol.for("tarkel.waiting-value");

export function isControl(node: unknown): node is Control {
  return node instanceof HTMLInputElement || node instanceof HTMLSelectElement || node instanceof HTMLTextAreaElement;
}

function isTickBox(control: Control): control is HTMLInputElement {
  return control.type === "checkbox" || control.type === "radio";
}

/** A list is shut once something has been chosen there, though it keeps the focus. */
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

/** A shut list is in nobody's hands, unless what was chosen there is still on its way: an earlier choice may arrive first. */
function isInHand(control: Control): boolean {
  const isShut = control instanceof HTMLSelectElement && control === shut;
  return control === document.activeElement && !(isShut && isUntouched(control));
}

/** Makes the control show what the markup says, also while it has the focus. */
export function showDrawnValue(control: Control): void {
  stopWaiting(control);
  if (isTickBox(control)) control.checked = control.defaultChecked;
  else if (control.value !== drawnValue(control)) {
    // What is typed next was to take the place of all that stands there.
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
 * The new value goes in when the person leaves the control, unless they have typed over the `settled` one. It has to be
 * there before anybody hears `change`, or the text that they typed a minute ago would overwrite it.
 */
function showOnLeaving(control: Control, settled: string): void {
  if (hasWaitingValue(control)) return;
  const waiting = new AbortController();
  Reflect.set(control, WAITING, waiting);
  for (const type of ["change", "blur"]) {
    const settle = (event: Event) => {
      if (event.target !== control && control.isConnected) return;
      // A list says so only when somebody has chosen, be it what stood there before.
      const isChosen = event.type === "change" && control instanceof HTMLSelectElement;
      if (control.value === settled && !isChosen) showDrawnValue(control);
      else stopWaiting(control);
    };
    addEventListener(type, settle, { capture: true, signal: waiting.signal });
  }
}

/** Which record's tick it is, where a list has no keys. */
function marksOf(box: Element): string {
  const names = box.getAttributeNames().filter((name) => /^(name|value|data-.*)$/.test(name));
  return names.map((name) => `${name}=${box.getAttribute(name)}`).join();
}

/** As `holdValue`. One that was shut for its write and opens again as it was drawn before has been refused. */
function holdTick(box: HTMLInputElement): () => void {
  const { defaultChecked, disabled } = box;
  const marks = marksOf(box);
  return () => {
    const isRefused = disabled && !box.disabled;
    if (box.defaultChecked !== defaultChecked || isRefused || marks !== marksOf(box)) showDrawnValue(box);
  };
}

/** As `holdValue`. Options that come and go are no choice of anybody's. */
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
    // Where it is offered no longer, nobody else's name may take the place of the one that was chosen.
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
  // The page has heard of it, or has drawn it itself: nobody is still typing it.
  const settled = shown === drawnBefore ? shown : (textBeforeTyping(control) ?? shown);
  // A text field that was never typed in follows its attribute; once it is assigned, it does not.
  if (focused && shown === drawnBefore) control.value = shown;

  return () => {
    if (focused && control.value !== shown) control.value = shown;
    const drawn = drawnValue(control);
    if (drawn === drawnBefore) return;
    if (focused && drawn !== shown) showOnLeaving(control, settled);
    else showDrawnValue(control);
  };
}
