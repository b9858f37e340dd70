// Where choosing saves at once, a key opens the list in place of choosing: the next value down is hardly ever the one that is
// meant, and each on the way to it would be saved. Enter chooses, Escape leaves all as it was.
import { hasSaveButton } from "../../lib/dom/dom";
import { refuse } from "../../lib/dom/hands";

/** They move a closed list's choice, as does the first letter of an option. */
const CHOOSING_KEYS = /^(Arrow(Up|Down|Left|Right)|Home|End|Page(Up|Down)|\S)$/u;

const { userAgent } = navigator;
/** Apple's systems open the list by these, and Safari lets no page open it. */
const OPENING_KEYS = /Mac OS/.test(userAgent) ? ["ArrowUp", "ArrowDown"] : [];

/**
 * These browsers choose what the keys stood on when Escape closes a list. They tell of the key only afterwards, but of a real
 * choice at once, by a click on the list.
 */
const CHOOSES_ON_ESCAPE = /Chrome\//.test(userAgent) && !/Mac OS|Android/.test(userAgent);
/** If neither a click nor a key tells how the list was closed, the choice counts after this time. */
const LONGEST_PRESS_MS = 1000;

interface Choice {
  list: HTMLSelectElement;
  before: string;
}

/** The list that may stand open. */
let opened: Choice | undefined;
/** A choice of which the screen has not been told yet, since Escape may still take it back. */
let held: (Choice & { timer: ReturnType<typeof setTimeout> }) | undefined;

function noteOpening({ target }: Event): void {
  opened = target instanceof HTMLSelectElement && !target.multiple ? { list: target, before: target.value } : undefined;
}

function onKey(event: KeyboardEvent): void {
  const { key, target, ctrlKey, metaKey, altKey } = event;
  noteOpening(event);
  if (!(target instanceof HTMLSelectElement) || ctrlKey || metaKey || altKey || !CHOOSING_KEYS.test(key)) return;
  if (target.multiple || OPENING_KEYS.includes(key) || hasSaveButton(target.form)) {
    opened = undefined;
    return;
  }
  event.preventDefault();
  try {
    target.showPicker();
  } catch {
    // Where a browser cannot or will not, the list still opens by the space bar.
  }
}

function hold(event: Event): boolean {
  if (!event.isTrusted || event.target !== (held ?? opened)?.list) return false;
  if (opened) held = { ...opened, timer: setTimeout(release, LONGEST_PRESS_MS) };
  opened = undefined;
  return true;
}

function release(event?: Event): void {
  if (!held) return;
  const { list, before, timer } = held;
  held = undefined;
  clearTimeout(timer);
  if (event instanceof KeyboardEvent && event.key === "Escape") list.value = before;
  else for (const type of ["input", "change"]) list.dispatchEvent(new Event(type, { bubbles: true }));
}

if (CHOOSES_ON_ESCAPE) {
  for (const type of ["click", "keydown", "keyup", "pointerdown", "focusout", "pagehide"])
    addEventListener(type, release, true);
  refuse(["input", "change"], hold);
}
addEventListener("pointerdown", noteOpening, true);
addEventListener("keydown", onKey, true);
