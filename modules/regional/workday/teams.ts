// The people of a working date, who can be hundreds over all cities. A team is drawn when somebody gets near it; until then
// its place is kept, so that the cities below it stay where they are.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { createLongList } from "../../../lib/screen/long-list";
import type { Region, RegionView } from "../context";

/** One for each view that shows them. */
export function createTeams<Shift>(
  { root, host, repaint, selected }: Region,
  view: RegionView,
  nameOf: (shift: Shift) => string,
) {
  const place = root.querySelector(`[data-region-view="${view}"]`) ?? root;
  const list = createLongList(place, repaint, host.signal);
  let everybody: readonly Shift[] = [];
  let scope = "";

  return {
    /** Begins a paint, with the shifts in the order of the page, and answers which of them to draw. */
    begin(shifts: readonly Shift[], isAtWork?: (shift: Shift) => boolean): ReadonlySet<Shift> {
      const { uid, date } = selected();
      if (scope !== `${uid} ${date}`) list.restart();
      scope = `${uid} ${date}`;
      everybody = shifts;
      return new Set(list.shown(shifts, isAtWork));
    },
    /** Ends the paint. */
    follow: () => list.follow(everybody, nameOf, ...place.querySelectorAll(".region-waiting")),
  };
}

/** The place of those who are not drawn yet. */
export function waitingHtml(count: number): Html | false {
  return count > 0 && html`<li class="region-waiting" style="--rows:${count}" aria-hidden="true"></li>`;
}
