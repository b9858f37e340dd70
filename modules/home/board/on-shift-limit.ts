// How many of the best people the panel lists.
import { readStored, writeStored } from "../../../lib/storage";

export const HOMEB_ONSHIFT_LIMITS: readonly number[] = [6, 10, 15, 20];
const DEFAULT_LIMIT = 10;
const LIMIT_KEY = "tk:home:on-shift-limit";
/** As many as a narrow screen lists until somebody has chosen, and the least on a wide one. */
const SHORT_LIST = 6;
const NARROW = matchMedia("(max-width: 900px)");

function allowed(value: unknown): number {
  const usual = NARROW.matches ? SHORT_LIST : DEFAULT_LIMIT;
  return HOMEB_ONSHIFT_LIMITS.find((limit) => limit === Number(value)) ?? usual;
}

export function homebOnShiftLimit(): number {
  return allowed(readStored(LIMIT_KEY));
}

export function storeOnShiftLimit(value: string): void {
  writeStored(LIMIT_KEY, String(allowed(value)));
}

/** `room` is how many rows stand beside the race. */
export function rowsShown(limit: number, room: number): number {
  return Math.min(limit, Math.max(SHORT_LIST, room));
}

/**
 * Beside a race of as many cities there is room for a list of that length, which needs no measuring. On a narrow screen nothing stands
 * beside the list.
 */
export function leastRoomBeside(race: HTMLElement): number {
  return NARROW.matches ? Number.POSITIVE_INFINITY : race.querySelectorAll("[data-homeb-city]").length;
}

/** Measures the panels at their own heights: stretched, the race would be as tall as the list that it is to limit. */
export function roomBeside(panel: HTMLElement, race: HTMLElement): number {
  const [grid, row, least] = [panel.parentElement, panel.querySelector("[data-homeb-rank]"), leastRoomBeside(race)];
  if (!grid || !row || NARROW.matches) return least;
  grid.classList.add("is-measured");
  const { top } = panel.getBoundingClientRect();
  const beside = [...grid.children].filter((other) => other !== panel).map((other) => other.getBoundingClientRect());
  const bottom = Math.max(...beside.filter((box) => box.top === top).map((box) => box.bottom));
  const first = row.getBoundingClientRect();
  grid.classList.remove("is-measured");
  const fitted = first.height ? Math.floor((bottom - first.top + 0.5) / first.height) : 0;
  return Math.max(fitted, least);
}
