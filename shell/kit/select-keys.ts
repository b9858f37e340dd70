// Where choosing saves at once, a key opens the list in place of choosing: the next value down is hardly ever the one that is
// meant, and each on the way to it would be saved. Enter chooses, Escape leaves all as it was.

/** They move a closed list's choice, as does the first letter of an option. */
const CHOOSING_KEYS = /^(Arrow(Up|Down|Left|Right)|Home|End|Page(Up|Down)|\S)$/u;

/** A form is saved by its button. */
function savesItself(select: HTMLSelectElement): boolean {
  return !select.form?.querySelector("[type=submit], button:not([type])");
}

function onKey(event: KeyboardEvent): void {
  const { key, target, ctrlKey, metaKey, altKey } = event;
  if (!(target instanceof HTMLSelectElement) || ctrlKey || metaKey || altKey || !CHOOSING_KEYS.test(key)) return;
  // An older browser opens its list with Alt and an arrow, or by the space bar.
  if (target.multiple || !("showPicker" in target) || !savesItself(target)) return;
  event.preventDefault();
  target.showPicker();
}

addEventListener("keydown", onKey, true);
