// What the person is typing into a field, until they press Enter or leave it. They can be in one at a time.
type TextField = HTMLInputElement | HTMLTextAreaElement;

let field: TextField | undefined;
let before = "";
let isTyped = false;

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
