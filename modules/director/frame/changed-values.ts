/** The short highlight of the figures that new data has changed. */
const MARK = "is-value-changed";
const MARK_MS = 900;

function valuesOf(board: HTMLElement) {
  return [...board.querySelectorAll<HTMLElement>("[data-dirb-value-key]")].map((element) => ({
    element,
    key: element.dataset.dirbValueKey ?? "",
    value: element.dataset.dirbValue ?? element.textContent?.trim() ?? "",
  }));
}

/** Gives what runs a paint and marks the values that it changed, once per revision of the data. */
export function createChangeMarker(board: HTMLElement): (revision: number, paint: () => void) => void {
  let markedRevision = 0;
  const timers = new WeakMap<HTMLElement, ReturnType<typeof setTimeout>>();

  function mark(element: HTMLElement): void {
    clearTimeout(timers.get(element));
    element.classList.add(MARK);
    for (const animation of element.getAnimations()) animation.currentTime = 0;
    timers.set(
      element,
      setTimeout(() => element.classList.remove(MARK), MARK_MS),
    );
  }

  return (revision, paint) => {
    if (revision === markedRevision) return paint();
    markedRevision = revision;
    const before = new Map(valuesOf(board).map(({ key, value }) => [key, value]));
    paint();
    for (const { element, key, value } of valuesOf(board)) {
      if (before.has(key) && before.get(key) !== value) mark(element);
    }
  };
}
