// Tab leads to a control below the window. The browser scrolls it just into the window, where a pinned bar may cover it. Then this
// scrolls further.

const PINNED = /sticky|fixed/;
/** Measured so far inside the control's box: its outermost pixels may be a neighbour's, or a round corner. */
const RIM = 4;

function isCovered(control: Element): boolean {
  const { left, right, top, bottom } = control.getBoundingClientRect();
  const rows = bottom - top < innerHeight / 2 ? [top + RIM, bottom - RIM] : [(top + bottom) / 2];
  const places = rows.flatMap((y) => [left + RIM, (left + right) / 2, right - RIM].map((x) => [x, y] as const));
  return places.some(([x, y]) => {
    // A toast moves away by itself.
    let cover: Element | null | undefined = document.elementsFromPoint(x, y).find((each) => !each.closest("#toast"));
    if (!cover || control.contains(cover)) return false;
    while (cover && !cover.contains(control) && !PINNED.test(getComputedStyle(cover).position))
      cover = cover.parentElement;
    return Boolean(cover && !cover.contains(control));
  });
}

export function uncover(control: Element): void {
  // By then the browser has done its own scrolling.
  requestAnimationFrame(() => {
    if (document.activeElement !== control) return;
    // A table's pinned column first: the page need not move for it.
    for (const way of [{ block: "nearest", inline: "center" }, { block: "center" }] as const)
      if (isCovered(control)) control.scrollIntoView(way);
  });
}
