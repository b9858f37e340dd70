// Where choosing saves at once, a key opens the list in place of choosing: the next value down is hardly ever the one that is
// meant, and each on the way to it would be saved. Enter chooses, Escape leaves all as it was.

/** They move a closed list's choice, as does the first letter of an option. */
const CHOOSING_KEYS = /^(Arrow(Up|Down|Left|Right)|Home|End|Page(Up|Down)|\S)$/u;

/** Apple's systems open the list by these, and Safari lets no page open it. */
const OPENING_KEYS = /Mac OS/.test(navigator.userAgent) ? ["ArrowUp", "ArrowDown"] : [];

/** A form is saved by its button, which may stand beside it. */
function savesItself({ form }: HTMLSelectElement): boolean {
  return !Array.from(form?.elements ?? []).some((each) => "type" in each && each.type === "submit");
}

function onKey(event: KeyboardEvent): void {
  const { key, target, ctrlKey, metaKey, altKey } = event;
  if (!(target instanceof HTMLSelectElement) || ctrlKey || metaKey || altKey || !CHOOSING_KEYS.test(key)) return;
  if (target.multiple || OPENING_KEYS.includes(key) || !savesItself(target)) return;
  event.preventDefault();
  try {
    target.showPicker();
  } catch {
    // Where a browser cannot or will not, the list still opens by the space bar.
  }
}

addEventListener("keydown", onKey, true);
