import type { View } from "../context";

/** `words` is a `data-in` of the markup or a part's `in`: every word must hold; "audit|history" holds for either. */
export function isIn(words: string, { mode, segment, isBoard }: View): boolean {
  const present = mode === "catalog" ? [mode, segment, isBoard ? "board" : "classic"] : [mode];
  if (!words) return true;
  return words.split(" ").every((word) => word.split("|").some((choice) => present.includes(choice)));
}

/** Notices hide themselves, so theirs are only ever hidden here. */
export function showPlaces(page: HTMLElement, view: View): void {
  for (const place of page.querySelectorAll<HTMLElement>("[data-in]"))
    place.classList.toggle("is-elsewhere", !isIn(place.dataset.in ?? "", view));
}
