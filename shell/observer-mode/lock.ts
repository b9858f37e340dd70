// Takes every writing control out of an observer's hands, however often the screens repaint theirs.
//
// A control that writes carries `data-requires-write`, which hides it. With the value "shown" it stays on screen, disabled.
// The fields of whatever carries the mark are disabled too, and a marked form loses its submit button.
import { i18n } from "../kit/i18n";

/** What a person types or chooses in. */
const FIELD = "input, select, textarea, [contenteditable]";
const FORM = "form[data-requires-write]";
const SUBMIT = `${FORM} :is(button:not([type]), [type=submit])`;
const HIDDEN = "[data-requires-write]:not([data-requires-write=shown])";
const DISABLED = `[data-requires-write] :is(${FIELD}), [data-requires-write=shown]:is(button, ${FIELD})`;
const LOCKABLE = [HIDDEN, DISABLED, SUBMIT].join();

/** An "action" is hidden, an "editor" shows its value and cannot be changed. */
type Lock = "action" | "editor";

function lockOf(element: Element): Lock | undefined {
  if (element.matches(`${HIDDEN}, ${SUBMIT}`)) return "action";
  return element.matches(DISABLED) ? "editor" : undefined;
}

const LOCKED = "data-observer-locked";
const HINT = "Только просмотр";

/** How the screen had left the control before its first lock. */
interface Before {
  hidden: HTMLElement["hidden"];
  disabled: boolean | undefined;
  editable: string | undefined;
  title: string | null;
}

type Lockable = HTMLElement & { disabled?: boolean };

const before = new Map<Lockable, Before>();
let watcher: MutationObserver | undefined;

function setTitle(element: Element, title: string | null): void {
  if (title === null) element.removeAttribute("title");
  else element.setAttribute("title", title);
}

/**
 * The sheet hides an action by the mark alone. `hidden` stays the screen's own, which may go on setting it at every tick
 * without touching the page.
 */
function lock(element: Lockable, kind: Lock): void {
  const { hidden, disabled, isContentEditable } = element;
  if (!before.has(element)) {
    const editable = isContentEditable ? element.contentEditable : undefined;
    before.set(element, { hidden, disabled, editable, title: element.getAttribute("title") });
  }
  if (element.getAttribute(LOCKED) !== kind) element.setAttribute(LOCKED, kind);
  if (kind === "editor") {
    if (disabled === false) element.disabled = true;
    if (isContentEditable) element.contentEditable = "false";
  }
  if (![HINT, i18n.translate(HINT)].includes(element.title)) element.title = HINT;
}

function unlock(element: Lockable): void {
  const { disabled, editable, title } = before.get(element) ?? {};
  before.delete(element);
  element.removeAttribute(LOCKED);
  if (disabled !== undefined) element.disabled = disabled;
  if (editable !== undefined) element.contentEditable = editable;
  setTitle(element, title ?? null);
}

function judge(element: Element): void {
  if (!(element instanceof HTMLElement)) return;
  const kind = lockOf(element);
  if (kind) lock(element, kind);
  // A repaint has made another control of it.
  else if (before.has(element)) unlock(element);
}

function judgeTree(root: Element): void {
  judge(root);
  root.querySelectorAll(LOCKABLE).forEach(judge);
}

/** An attribute that can make a write of a control, or that a lock has set and a screen has set back. */
const TELLING = /^(data-(requires-write|observer-locked)|title|type|disabled|contenteditable)$/;

function judgeChanges(changes: MutationRecord[]): void {
  const added = new Set<Element>();
  const changed = new Set<Element>();
  for (const { target, addedNodes, attributeName } of changes) {
    for (const node of addedNodes) if (node instanceof Element && node.isConnected) added.add(node);
    if (target instanceof Element && TELLING.test(attributeName ?? "")) changed.add(target);
  }
  changed.forEach(judge);
  added.forEach(judgeTree);
  // What was recorded meanwhile is the locks themselves.
  watcher?.takeRecords();
}

function guard(event: Event): void {
  const { target, type } = event;
  if (!watcher || !(target instanceof Element)) return;
  const control = target.closest(`button, a, ${FIELD}, [data-requires-write]`);
  const isWrite =
    (type === "submit" && target.matches(FORM)) || (control && (lockOf(control) || control.closest(`[${LOCKED}]`)));
  if (!isWrite) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

for (const type of ["click", "change", "beforeinput", "submit"]) document.addEventListener(type, guard, true);

export function lockPage(): void {
  watcher ??= new MutationObserver(judgeChanges);
  watcher.observe(document.body, { subtree: true, childList: true, attributes: true });
  judgeTree(document.body);
  watcher.takeRecords();
}

/** Every control is again what it was before its first lock, whatever a screen has made of it since. */
export function unlockPage(): void {
  watcher?.disconnect();
  watcher = undefined;
  for (const [element, { hidden }] of before) {
    unlock(element);
    element.hidden = hidden;
  }
}
