// The browser scrolls a control that a key has led to no further than to the edge, where a pinned bar may lie over it.

const PINNED = /sticky|fixed/;
/** The outermost pixels may be a neighbour's, and a round corner is none of the control's. */
const RIM = 4;

function isCovered(control: Element): boolean {
  const { left, right, top, bottom } = control.getBoundingClientRect();
  const rows = bottom - top < innerHeight / 2 ? [top + RIM, bottom - RIM] : [(top + bottom) / 2];
  const places = rows.flatMap((y) => [left + RIM, (left + right) / 2, right - RIM].map((x) => [x, y] as const));
  return places.some(([x, y]) => {
    // A message makes way by itself.
    let cover: Element | null | undefined = document.elementsFromPoint(x, y).find((each) => !each.closest("#toast"));
    if (!cover || control.contains(cover)) return false;
    while (cover && !cover.contains(control) && !PINNED.test(getComputedStyle(cover).position))
      cover = cover.parentElement;
    return Boolean(cover && !cover.contains(control));
  });
}

export function uncover(control: Element): void {
  // Only then the browser has scrolled.
  requestAnimationFrame(() => {
    if (document.activeElement !== control) return;
    // A table's pinned column first: the page need not move for it.
    for (const way of [{ block: "nearest", inline: "center" }, { block: "center" }] as const)
      if (isCovered(control)) control.scrollIntoView(way);
  });
}
