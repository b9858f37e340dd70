import { isRendered } from "../../../lib/dom/dom";
import { isBooting, nextPaint } from "../../../lib/dom/first-frame";
import { DateField } from "./field";
import { wrapDateInput } from "./parts";
import { listenToTyping } from "./typing";

/** Those of the first screen are plain fields until they have been enhanced. */
const DATE_FIELD = "input:is([type=date], [type=datetime-local], [data-late-date]):not([data-rudate])";
const WATCHED = ["disabled", "readonly", "required", "min", "max", "step", "value", "aria-label", "aria-describedby"];

const fields = new WeakMap<Element, DateField>();
let pageObserver: MutationObserver | undefined;

/** Looked up at each event: a form outlives the fields that are painted into it. */
function fieldsOfForm({ target }: Event): DateField[] {
  return target instanceof HTMLFormElement ? [...target.elements].flatMap((control) => fields.get(control) ?? []) : [];
}

/** A date that another choice in the form has hidden can be corrected by nobody, so the one before it holds again. */
function isRefused(field: DateField): boolean {
  if (field.commit()) return false;
  if (isRendered(field.parts.text)) return true;
  field.restore();
  return false;
}

function commitBeforeSubmit(event: Event): void {
  const refused = fieldsOfForm(event).find(isRefused);
  if (!refused) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  refused.parts.text.focus();
}

function synchroniseAfterReset(event: Event): void {
  for (const field of fieldsOfForm(event)) setTimeout(() => field.synchronise());
}

function followNativeField(field: DateField): void {
  const { native, text } = field.parts;
  Object.defineProperty(native, "value", {
    configurable: true,
    get: () => Reflect.get(HTMLInputElement.prototype, "value", native),
    set(iso: unknown) {
      field.setNativeValue(iso);
      field.synchronise();
    },
  });
  for (const type of ["input", "change"]) native.addEventListener(type, () => field.synchronise());

  // A label or a script focuses the native field, whose own text is hidden: the digits belong into ours.
  native.addEventListener("keydown", ({ key }) => {
    if (!/^\d$/.test(key)) return;
    text.focus();
    text.setSelectionRange(0, 0);
  });

  const observer = new MutationObserver((changes) => {
    if (changes.some(({ attributeName }) => attributeName === "value")) field.synchronise();
    else field.validate(field.unfinished);
  });
  observer.observe(native, { attributeFilter: WATCHED });
  const fieldset = native.closest("fieldset");
  if (fieldset) observer.observe(fieldset, { attributeFilter: ["disabled"] });
}

function replaceValidationBubble(field: DateField): void {
  const { native, text } = field.parts;
  for (const input of [native, text]) {
    input.addEventListener("invalid", (event) => {
      event.preventDefault();
      field.validate(true);
      setTimeout(() => field.blocked || text.focus());
    });
  }
}

/**
 * With the first date field the browser reads its calendar's texts, which takes a slow phone a twentieth of a second of
 * its start. Our text lies over the native field, so those of the first screen become date fields after its first frame.
 */
function bringCalendar(native: HTMLInputElement): void {
  if (!("lateDate" in native.dataset)) return;
  const bring = () => Object.assign(native, { type: "date" });
  if (isBooting()) void nextPaint().then(bring);
  else bring();
}

function enhanceDateInput(input: Element | null | undefined): void {
  if (!(input instanceof HTMLInputElement) || !input.matches(DATE_FIELD)) return;
  bringCalendar(input);
  const field = new DateField(wrapDateInput(input));
  fields.set(input, field);
  listenToTyping(field);
  followNativeField(field);
  replaceValidationBubble(field);
  // Captured at the window, ahead of every handler of a form. The browser adds the same listener only once.
  addEventListener("submit", commitBeforeSubmit, true);
  addEventListener("reset", synchroniseAfterReset, true);
  field.synchronise();
}

function enhanceDateInputs(root?: ParentNode | null): void {
  (root ?? document).querySelectorAll(DATE_FIELD).forEach(enhanceDateInput);
}

export function initRuDates(): void {
  enhanceDateInputs();
  pageObserver ??= new MutationObserver((changes) => {
    for (const { addedNodes } of changes) {
      for (const node of addedNodes) {
        if (!(node instanceof HTMLElement)) continue;
        enhanceDateInput(node);
        enhanceDateInputs(node);
      }
    }
  });
  pageObserver.observe(document.body, { childList: true, subtree: true });
}
