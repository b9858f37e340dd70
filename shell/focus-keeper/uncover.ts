// The browser scrolls a control that a key has led to no further than to the edge, where a pinned bar may lie over it.

const PINNED = /sticky|fixed/;
/** The outermost pixels of a control may lie under its neighbour's border. */
const RIM = 3;

function isCovered(control: Element): boolean {
  const { left, top, width, height } = control.getBoundingClientRect();
  const places = height < innerHeight / 2 ? [top + RIM, top + height - RIM] : [top + height / 2];
  return places.some((place) => {
    let cover = document.elementFromPoint(left + width / 2, place);
    while (cover && !cover.contains(control) && !PINNED.test(getComputedStyle(cover).position))
      cover = cover.parentElement;
    return Boolean(cover && !cover.contains(control));
  });
}

export function uncover(control: Element): void {
  // Only then the browser has scrolled.
  requestAnimationFrame(() => {
    if (document.activeElement === control && isCovered(control)) control.scrollIntoView({ block: "center" });
  });
}
