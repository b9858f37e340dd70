export interface Point {
  left: number;
  top: number;
}

export interface Box extends Point {
  right: number;
  bottom: number;
}

/** What a launcher keeps from the screen's edges and from whatever it steps aside for. */
export const GAP = 8;

export function clamp(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}

export function isOnScreen(element: Element): boolean {
  const box = element.getBoundingClientRect();
  const viewport = { left: 0, top: 0, right: innerWidth, bottom: innerHeight };
  return box.width > 0 && box.height > 0 && overlap(box, viewport) && getComputedStyle(element).visibility !== "hidden";
}

/** Boxes that merely touch do not overlap. */
export function overlap(one: Box, other: Box): boolean {
  return one.left < other.right && one.right > other.left && one.top < other.bottom && one.bottom > other.top;
}

/** Where the element's top left corner may stand, with a zoomed page and an open keyboard taken into account. */
export function freeArea(element: Element): Box {
  const own = element.getBoundingClientRect();
  const { offsetLeft = 0, offsetTop = 0, width = innerWidth, height = innerHeight } = window.visualViewport ?? {};
  const [left, top] = [offsetLeft + GAP, offsetTop + GAP];
  return {
    left,
    top,
    right: left + Math.max(0, width - own.width - 2 * GAP),
    bottom: top + Math.max(0, height - own.height - 2 * GAP),
  };
}

/** Moves from where the element is drawn now, which also holds inside a transformed dialog. */
export function place(element: HTMLElement, goal: Point): void {
  const area = freeArea(element);
  const drawn = element.getBoundingClientRect();
  const laidOut = getComputedStyle(element);
  const scaleX = drawn.width / element.offsetWidth || 1;
  const scaleY = drawn.height / element.offsetHeight || 1;
  const left = Number.parseFloat(laidOut.left) + (clamp(goal.left, area.left, area.right) - drawn.left) / scaleX;
  const top = Number.parseFloat(laidOut.top) + (clamp(goal.top, area.top, area.bottom) - drawn.top) / scaleY;
  Object.assign(element.style, { left: `${left}px`, top: `${top}px`, right: "auto", bottom: "auto" });
}

export const EDGES = ["left", "top", "right", "bottom"] as const;

export function placeByStyleSheet(element: HTMLElement): void {
  for (const edge of EDGES) element.style.removeProperty(edge);
}

/** The corner nearest to the desired one at which the box covers nothing; none when there is no room. */
export function nearestFreeSpot(desired: Box, area: Box, blocked: readonly Box[]): Point | undefined {
  const [width, height] = [desired.right - desired.left, desired.bottom - desired.top];
  const lefts = [
    desired.left,
    area.left,
    area.right,
    ...blocked.flatMap((box) => [box.left - width - GAP, box.right + GAP]),
  ];
  const tops = [
    desired.top,
    area.top,
    area.bottom,
    ...blocked.flatMap((box) => [box.top - height - GAP, box.bottom + GAP]),
  ];
  const distance = ({ left, top }: Point) => Math.hypot(left - desired.left, top - desired.top);
  return lefts
    .flatMap((left) => tops.map((top) => ({ left, top })))
    .filter(({ left, top }) => left >= area.left && left <= area.right && top >= area.top && top <= area.bottom)
    .filter(
      ({ left, top }) => !blocked.some((box) => overlap(box, { left, top, right: left + width, bottom: top + height })),
    )
    .sort((one, other) => distance(one) - distance(other))[0];
}
