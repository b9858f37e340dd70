// The people of a working date, who can be hundreds over all cities. A team is drawn when somebody gets near it; until then
// its place is kept, so that the cities below it stay where they are.
import type { Html } from "../../../contracts/html";
import type { RegionalShift } from "../../../contracts/regional";
import { html } from "../../../lib/dom/html";
import { createLongList } from "../../../lib/screen/long-list";
import type { Region, RegionView } from "../context";

export type IsDrawn = (shift: RegionalShift) => boolean;

/** One for each view that shows them. */
export function createTeams({ root, host, repaint, selected }: Region, view: RegionView) {
  const place = root.querySelector(`[data-region-view="${view}"]`) ?? root;
  const list = createLongList(place, repaint, host.signal);
  let everybody: readonly RegionalShift[] = [];
  let scope = "";

  return {
    /** Begins a paint, with the shifts in the order of the page. */
    begin(shifts: readonly RegionalShift[]): IsDrawn {
      const { uid, date } = selected();
      if (scope !== `${uid} ${date}`) list.restart();
      scope = `${uid} ${date}`;
      everybody = shifts;
      const drawn = new Set(list.shown(shifts));
      return (shift) => drawn.has(shift);
    },
    /** Ends the paint. */
    follow(): void {
      list.follow(everybody, ({ employee_name }) => employee_name, ...place.querySelectorAll(".region-waiting"));
    },
  };
}

/** The place of those who are not drawn yet. */
export function waitingHtml(count: number): Html | false {
  return count > 0 && html`<li class="region-waiting" style="--rows:${count}" aria-hidden="true"></li>`;
}
