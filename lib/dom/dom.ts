export const NARROW_SCREEN = "(max-width: 760px)";

export function isNarrowScreen(): boolean {
  return matchMedia(NARROW_SCREEN).matches;
}

/** The nearest element at or above an event's target that matches: the start of every delegated handler. */
export function closest<Found extends Element = HTMLElement>(event: Event, selector: string): Found | null {
  return event.target instanceof Element ? event.target.closest<Found>(selector) : null;
}

/** Keeps a second press out while the work runs, whatever its outcome. */
export async function whileDisabled<Result>(
  controls: readonly (Element | null | undefined)[],
  work: () => Promise<Result>,
): Promise<Result> {
  for (const control of controls) control?.toggleAttribute("disabled", true);
  try {
    return await work();
  } finally {
    for (const control of controls) control?.toggleAttribute("disabled", false);
  }
}

/** A drop-down and the button that tells assistive technology whether it is open. A list opens at what is chosen in it. */
export function setMenuOpen(menuId: string, buttonId: string, open: boolean): void {
  const menu = document.getElementById(menuId);
  if (!menu) return;
  menu.hidden = !open;
  document.getElementById(buttonId)?.setAttribute("aria-expanded", String(open));
  if (open) menu.querySelector<HTMLElement>("[aria-selected=true]")?.focus();
}

/** What an open popup closes by: each press, and each control that Tab has led to. The listener tells which are its own. */
export function onAttention(listener: (event: Event) => void, options: AddEventListenerOptions = {}): void {
  document.addEventListener("click", listener, options);
  document.addEventListener("keyup", (event) => event.key === "Tab" && listener(event), options);
}

/** Those that Tab leads to, in their order. */
export function controlsOf(place: Element): HTMLElement[] {
  return [
    ...place.querySelectorAll<HTMLElement>("button, a[href], input, select, textarea, summary, [tabindex]"),
  ].filter((control) => !control.matches(":disabled") && control.tabIndex >= 0 && isRendered(control));
}

/** Letters that follow each other faster than this are one word. */
const WORD_MS = 1000;
let word = { letters: "", until: 0 };

/** The next entry that begins with what has been typed, as in a browser's own list. */
function typedEntry(entries: readonly HTMLElement[], here: number, event: KeyboardEvent): HTMLElement | undefined {
  const { key, timeStamp, ctrlKey, metaKey, altKey } = event;
  const begun = timeStamp < word.until ? word.letters : "";
  // A space within a name is a letter of it; any other one presses the entry.
  const isLetter = /^[\p{L}\d]$/u.test(key) || (key === " " && begun !== "");
  if (!isLetter || ctrlKey || metaKey || altKey || isEntryField(event.target)) return undefined;
  word = { letters: begun + key.toLowerCase(), until: timeStamp + WORD_MS };
  const from = begun ? Math.max(here, 0) : here + 1;
  return [...entries.slice(from), ...entries.slice(0, from)].find((entry) =>
    entry.textContent.trim().toLowerCase().startsWith(word.letters),
  );
}

/** The arrows go round an open menu's entries, and typed letters lead to the one that begins with them. */
export function stepThroughMenu(menu: Element, event: KeyboardEvent): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const entries = controlsOf(menu);
  const here = entries.findIndex((entry) => entry.matches(":focus"));
  const next = step
    ? entries.at((here < 0 && step < 0 ? here : here + step) % entries.length)
    : typedEntry(entries, here, event);
  if (!next) return;
  event.preventDefault();
  next.focus();
}

/** Something that a person types or chooses in. */
export function isEntryField(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea, select"));
}

/** Whether a button saves the form, which may stand beside it. Without one, a field is saved once it is left or chosen. */
export function hasSaveButton(form: HTMLFormElement | null): boolean {
  return Array.from(form?.elements ?? []).some((each) => "type" in each && each.type === "submit");
}

/**
 * Whether the element takes up a place in the layout; anything under a hidden parent does not. Measuring it would lay out
 * the whole page, at every change of the route, so only browsers that cannot tell otherwise do that: iPhones up to 2023.
 */
export function isRendered(element: Element | null | undefined): boolean {
  // A screen that was left keeps its layout: its own box counts as visible, and for Chrome of 2022 all that it holds.
  if (!element || element.closest("[data-route-page][hidden]")) return false;
  if (element.checkVisibility?.() ?? element.getClientRects().length > 0) return true;
  // One that is laid out as its parent's has no box of its own, and still shows what it holds.
  return getComputedStyle(element).display === "contents" && isRendered(element.parentElement);
}

/** Whether the page has not been scrolled away from it. */
export const isOnScreen = ({ top, bottom }: DOMRect) => bottom > 0 && top < innerHeight;

/** From seeing where a control is to having pressed it. */
export const AIM_MS = 700;

const holds = ({ left, right, top, bottom }: DOMRect, { clientX: x, clientY: y }: MouseEvent) =>
  x >= left && x <= right && y >= top && y <= bottom;

/**
 * A dialog is also the target of clicks on its own border and scroll bar; only those outside its box count. A text
 * selection that is dragged out of the box ends in such a click too, and must not throw away what was typed. Nor must a
 * press at a button that was there until just now: a line that goes, or a list that closes, makes the dialog smaller.
 */
export function onBackdropClick(dialog: HTMLDialogElement, dismiss: () => void, signal?: AbortSignal): void {
  let pressedInside = false;
  let box = new DOMRect();
  let formerBoxes: { box: DOMRect; until: number }[] = [];

  const sizes = new ResizeObserver(() => {
    const now = performance.now();
    formerBoxes = [...formerBoxes.filter(({ until }) => now - until < AIM_MS), { box, until: now }];
    box = dialog.getBoundingClientRect();
  });

  function isOnBackdrop(event: MouseEvent): boolean {
    return event.target === dialog && !holds(dialog.getBoundingClientRect(), event);
  }

  function pressed(event: PointerEvent): void {
    const seen = formerBoxes.filter(({ until }) => performance.now() - until < AIM_MS);
    pressedInside = !isOnBackdrop(event) || seen.some((former) => holds(former.box, event));
  }

  function clicked(event: MouseEvent): void {
    // The first half of a double click was meant for something in the dialog.
    if (!pressedInside && event.detail < 2 && isOnBackdrop(event)) dismiss();
    pressedInside = false;
  }

  sizes.observe(dialog);
  signal?.addEventListener("abort", () => sizes.disconnect());
  dialog.addEventListener("pointerdown", pressed, { signal });
  dialog.addEventListener("click", clicked, { signal });
}
