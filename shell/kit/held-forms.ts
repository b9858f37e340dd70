// A form that is being saved takes nothing in until the answer. A typo that is corrected meanwhile would not be sent, and yet
// pass for saved; sent after it, a payment would be made twice. So the fields show what is on its way, and say so when somebody
// tries. Every form is held whose submit button is `aria-busy`, or the form or its dialog itself. Fields that are saved by a
// button without a `<form>` stand in a `role="form"`.
import { refuse } from "../../lib/dom/hands";
import { globals } from "../../lib/globals";
import { isField } from "../../lib/screen/form-fields";

type TextField = HTMLInputElement | HTMLTextAreaElement;

const STILL_SAVING = "Ещё сохраняю то, что отправлено. Поправить можно сразу после ответа";

/** They can be read only, and so stay in a phone's keyboard's reach without taking its text. */
const TEXT_FIELD =
  "textarea, input:not([type=checkbox], [type=radio], [type=file], [type=range], [type=color], [type=button], [type=submit], [type=reset], [type=hidden])";
const CONTROL = "input, select, textarea, button";
/** The way out, a press too many, and what follows the record also when it is chosen during the save. */
const FREE = "[data-dialog-dismiss], [data-dialog-cancel], [type=submit], button:not([type]), [data-while-saving] *";
const BUSY_BUTTON =
  ":is(form [type=submit], form button:not([type]), [role=form] [data-requires-write], [type=submit][form])[aria-busy=true]";
const BUSY_WHOLE = ":is(dialog, form, [role=form])[aria-busy=true]";

/** Whoever is still typing when the answer comes would leave the second half of their correction in the field. */
const REST_MS = 700;

const held = new Map<Element, { fields: TextField[]; isTold: boolean }>();
/** The field in which somebody was typing when the answer came. */
let resting: TextField | undefined;
let refusedAt = Number.NEGATIVE_INFINITY;

const formOf = (control: Element): Element | null =>
  (control instanceof HTMLButtonElement || isField(control) ? control.form : null) ??
  control.closest("form, [role=form]");

const controlsIn = (form: Element) =>
  form instanceof HTMLFormElement ? [...form.elements] : [...form.querySelectorAll(CONTROL)];

const isSaving = (form: Element) =>
  form.closest(BUSY_WHOLE) !== null || controlsIn(form).some((control) => control.matches(BUSY_BUTTON));

function free(field: TextField): void {
  field.readOnly = false;
  if (resting === field) resting = undefined;
}

function freeAtRest(field: TextField): void {
  const left = refusedAt + REST_MS - performance.now();
  if (left > 0 && field === document.activeElement) {
    resting = field;
    setTimeout(freeAtRest, left, field);
  } else free(field);
}

function judge(form: Element): void {
  const hold = held.get(form);
  if (isSaving(form) === Boolean(hold)) return;
  // All its fields look locked, also those that are chosen or ticked.
  form.toggleAttribute("data-held", !hold);
  if (hold) {
    held.delete(form);
    hold.fields.forEach(freeAtRest);
    return;
  }
  const fields = controlsIn(form).filter((field): field is TextField => field.matches(TEXT_FIELD));
  const open = fields.filter(({ readOnly }) => !readOnly);
  for (const field of open) field.readOnly = true;
  held.set(form, { fields: open, isTold: false });
}

/** What would have changed the field. */
const isTyped = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && !altKey && (/^.$/u.test(key) || ["Backspace", "Delete"].includes(key));

function isRefused(event: Event): boolean {
  const control = event.target instanceof Element ? event.target.closest(CONTROL) : null;
  if (!control || (!held.size && !resting)) return false;
  const isKey = event instanceof KeyboardEvent;
  if (control === resting && isKey) {
    if (isTyped(event)) refusedAt = performance.now();
    // It would send once more what was just to be corrected.
    if (event.key === "Enter") event.preventDefault();
    return false;
  }
  const hold = held.get(formOf(control) ?? control);
  if (!hold || control.matches(FREE) || control.ariaBusy === "true") return false;
  const isText = control.matches(TEXT_FIELD);
  // The arrows choose, except in a text.
  if (isKey && !isTyped(event) && (isText || !event.key.startsWith("Arrow"))) return false;
  if (isKey) refusedAt = performance.now();
  if (!hold.isTold) globals.showToast(STILL_SAVING, "info");
  hold.isTold = true;
  // A text field that takes nothing in can still be read and copied.
  return !isText;
}

refuse(["keydown", "mousedown", "click", "drop"], isRefused);

new MutationObserver((changes) => {
  for (const { target } of changes) {
    if (!(target instanceof Element)) continue;
    const forms = target instanceof HTMLDialogElement ? target.querySelectorAll("form") : [formOf(target)];
    for (const form of forms) if (form) judge(form);
  }
}).observe(document.documentElement, { subtree: true, attributeFilter: ["aria-busy"] });
